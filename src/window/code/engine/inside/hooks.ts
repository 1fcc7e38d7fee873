import { type Game, type GameId, getGame } from '../../../../common/games.ts';
import { type Fields, isRecord } from '../../../../common/json.ts';
import { SCRIPT_GAMES } from '../../../../common/scripts/catalog/games.ts';
import { readYesOrNo } from '../../../../common/scripts/catalog/variables.ts';
import type {
  Hook,
  RoundAction,
  ScriptContext,
  ScriptDecision,
  StopReason,
} from '../../../../common/scripts/records.ts';
import { variable } from './globals.ts';
import { toWalletUnits } from './money-helpers.ts';
import { findDoubtful, findIdleAmount, findUnread, type Staked } from './oversights.ts';
import { findChannel } from './requests.ts';
import { readAction, roundArguments } from './results.ts';
import type { ScriptState } from './script-state.ts';
import { readBet, VARIABLES } from './variables.ts';
import { otherGame } from './vocabulary.ts';

const STOP: ScriptDecision = { stop: true };

/** Answers the hooks for a script that uses variables and `bot` instead of hook functions. */
export class ScriptHooks {
  readonly #state: ScriptState;
  #game: Game | null = null;
  #staked: Staked | null = null;
  /** The names that existed before the script, and those that were checked already. */
  readonly #known = new Set(Object.keys(globalThis));

  constructor(state: ScriptState) {
    this.#state = state;
  }

  /** Whether the script has set a variable that decides bets, or registered a callback for them. */
  isUsed(): boolean {
    const { onBet, onRound } = this.#state;
    return Boolean(onBet || onRound || variable('game') || variable('betSize') !== undefined);
  }

  async invoke(hook: Hook, args: readonly unknown[]): Promise<unknown> {
    switch (hook) {
      case 'beforeBet':
        return this.#decide();
      case 'afterBet':
        return this.#tellBet();
      case 'decideAction':
        return this.#act();
      case 'stopped':
        return this.#tellEnd(args[0] as StopReason);
    }
  }

  /** Returns the game that the script has chosen. Fails if the script lacks something that it needs there. */
  #checkedGame(): Game {
    const name = variable('game');
    const game = getGame(name, 'script');
    if (game && game === this.#game) return game;
    const { onBet, onRound, context } = this.#state;
    if (!onBet) {
      throw new Error('Register bot.onBet(callback) before starting. Write: bot.onBet((bet) => {});');
    }
    if (!game) {
      throw new Error(`Set gameName before starting your script. Write: gameName = '${context.game}';`);
    }
    if (game.id !== context.game) throw otherGame(name);
    const actions = Object.values(SCRIPT_GAMES[game.id].actions);
    if (actions.length > 0 && !onRound) {
      const answers = actions.flatMap(({ constant }) => constant ?? []).join(', ') || 'the cards to hold';
      const advice = `Write: bot.onRound((bet) => ...); Its answers are ${answers}.`;
      throw new Error(`Register bot.onRound(callback) for this game. ${advice}`);
    }
    this.#game = game;
    return game;
  }

  #decide(): ScriptDecision {
    const { mustStop, context } = this.#state;
    if (mustStop) return STOP;
    this.#remarkOversights();
    const game = this.#checkedGame();
    const bet = readBet(game.id, readVariables(context));
    const { amount, settings, mode } = bet;
    const staked = { amount: variable('betSize'), bet };
    for (const text of findIdleAmount(game.id, this.#staked, staked)) this.#state.remark(text);
    this.#staked = staked;
    const [chosenMode = mode, postsId] = [variable('mode'), variable('PostIDChat')];
    if (chosenMode !== 'slow' && chosenMode !== 'fast') throw new Error('mode must be slow or fast.');
    const readsId = readYesOrNo('readBetId', variable('lookupBetIds'));
    if (readYesOrNo('PostIDChat', postsId)) findChannel(variable('Channel'), context);
    return {
      amount: toWalletUnits(amount, context, 'The bet size') as number,
      settings,
      mode: chosenMode,
      lookupBetIds: readsId || postsId === true,
    };
  }

  #remarkOversights(): void {
    const { context } = this.#state;
    const game = context.game as GameId;
    for (const text of [...findUnread(game, this.#known), ...findDoubtful(game)]) this.#state.remark(text);
  }

  async #tellBet(): Promise<ScriptDecision> {
    const state = this.#state;
    const { context } = state;
    const answer = await state.onBet?.(state.lastBet);
    if (isRecord(answer) && 'stop' in answer) {
      state.remark('What bot.onBet returns changes nothing. Write bot.stop() to end the run.');
    }
    if (state.mustStop && variable('PostIDChat') === true && !context.stopping) {
      state.requests.postBetId(state.completedBetId, variable('Channel'), context);
    }
    return context.stopping ? STOP : this.#decide();
  }

  async #act(): Promise<RoundAction> {
    const game = this.#checkedGame();
    const { context, figures, onRound } = this.#state;
    const round: Fields = context.round ?? {};
    const [bet, ...rest] = roundArguments(game, round);
    const betNumber = figures.counted(context.run).bets + 1;
    const answer = await onRound?.({ ...bet, betNumber }, ...rest);
    return readAction(game, answer, round);
  }

  async #tellEnd({ manual, error }: StopReason): Promise<null> {
    await this.#state.onStop?.(manual !== false, error ?? undefined);
    return null;
  }
}

/** Reads the script's variables, and rounds the stakes to whole units of the wallet. */
function readVariables(context: ScriptContext): Fields {
  const values = VARIABLES.map((name): [string, unknown] => [name, variable(name)])
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => [name, name.toLowerCase().endsWith('betsize') ? inUnits(value, context) : value]);
  const { selection, bets, ...rest }: Fields = Object.fromEntries(values);
  return {
    ...rest,
    ...(selection !== undefined && {
      selection: context.game === 'roulette' ? eachInUnits(selection) : selection,
    }),
    ...(bets !== undefined && { bets: Array.isArray(bets) ? bets.map(placementInUnits) : bets }),
  };

  function eachInUnits(stakes: unknown): unknown {
    if (!isRecord(stakes)) return stakes;
    const read = Object.entries(stakes).map(([place, stake]) => [
      place,
      toWalletUnits(stake, context, 'The selection stake'),
    ]);
    return Object.fromEntries(read);
  }

  function placementInUnits(bet: unknown): unknown {
    if (!isRecord(bet)) return bet;
    return { ...bet, amount: toWalletUnits(bet.amount, context, 'A Slide placement') };
  }
}

function inUnits(value: unknown, context: ScriptContext): unknown {
  return toWalletUnits(value, context, 'The bet size');
}
