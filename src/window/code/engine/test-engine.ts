import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { build } from 'esbuild';
import type { ScriptContext } from '../../../common/scripts/records.ts';
import { type LoadedScript, loadScript } from './loaded-script.ts';
import { LIMITS, Sandbox } from './sandbox.ts';

/** The engine's two files as the build makes them. */
async function load() {
  const wasm = await readFile(fileURLToPath(import.meta.resolve('@jitl/quickjs-wasmfile-release-sync/wasm')));
  const entry = fileURLToPath(new URL('inside/inside.ts', import.meta.url));
  const bundle = await build({
    entryPoints: [entry],
    bundle: true,
    format: 'esm',
    target: 'es2022',
    write: false,
  });
  return { wasmBinary: new Uint8Array(wasm).buffer, insideSource: bundle.outputFiles[0]!.text };
}

let files: ReturnType<typeof load> | undefined;

/** Starts a script in the real engine, but without a worker. */
export async function startEngine(
  source: string,
  initialContext: Partial<ScriptContext>,
  limits = LIMITS,
): Promise<LoadedScript> {
  files ??= load();
  const { wasmBinary, insideSource } = await files;
  const script = { source, filename: `${initialContext.game}.js` };
  return loadScript(await Sandbox.start(wasmBinary, limits), insideSource, script, initialContext);
}

const COUNTERS = {
  bets: 0,
  submitted: 0,
  inFlight: 0,
  wins: 0,
  losses: 0,
  ties: 0,
  winStreak: 0,
  lossStreak: 0,
};

export function contextOf(game: string, more: Partial<ScriptContext> = {}): ScriptContext {
  return {
    apiVersion: 1,
    game,
    currency: 'btc',
    fiatCurrency: 'USD',
    baseBet: { value: '0.01', unit: 'fiat', currency: 'USD' },
    balance: { amount: '2.5', currency: 'btc' },
    run: { ...COUNTERS, wagered: 0, payout: 0, profit: 0, profitUsd: 0 },
    lastBet: null,
    round: null,
    settings: {},
    mode: 'slow',
    speed: { mode: 'slow' },
    stopping: false,
    username: 'tester',
    minBetSize: 1e-8,
    currencyPrecision: 8,
    conversionRates: { BTC: { USD: 60000 } },
    chatChannels: ['Challenges', 'English'],
    casinoUrl: 'https://casino.test/',
    ...more,
  };
}
