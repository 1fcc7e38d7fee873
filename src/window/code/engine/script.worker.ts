import { RuntimeError, serialError } from './failure.ts';
import { type LoadedScript, loadScript } from './loaded-script.ts';
import type { RuntimeReply, RuntimeRequest } from './protocol.ts';
import { Sandbox } from './sandbox.ts';

// Each worker runs one script. The page sends one request at a time, and ends the worker itself.

const post = (reply: RuntimeReply) => self.postMessage(reply);

async function load(file: string): Promise<Response> {
  const response = await fetch(new URL(file, import.meta.url)).catch(() => null);
  if (response?.ok) return response;
  throw new RuntimeError('engine-missing', 'The packaged script engine could not be loaded.');
}

const engine = Promise.all([
  load('quickjs.wasm').then((response) => response.arrayBuffer()),
  load('script-engine.js').then((response) => response.text()),
]);
engine.catch(() => {});

let script: LoadedScript;

async function answer(request: RuntimeRequest): Promise<RuntimeReply> {
  if (request.op === 'invoke') return { kind: 'answer', answer: script.invoke(request.hook, request.args) };
  const [wasmBinary, insideSource] = await engine;
  const sandbox = await Sandbox.start(wasmBinary);
  post({ kind: 'loaded' });
  script = loadScript(sandbox, insideSource, request.script, request.initialContext);
  return { kind: 'ready', compatibility: script.compatibility };
}

self.onmessage = ({ data }: MessageEvent<RuntimeRequest>) => {
  answer(data)
    .catch((error): RuntimeReply => ({ kind: 'failed', failure: serialError(error) }))
    .then(post);
};
