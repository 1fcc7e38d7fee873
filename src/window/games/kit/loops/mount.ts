import { createPanels } from '../../../panels/panels.ts';
import type { Outcome } from '../bet.ts';
import type { Desk, Frame } from '../desk.ts';
import { createDriver, type Engine, type GameDriver, type GivenStake } from '../driver.ts';
import type { Play } from '../game.ts';
import type { GameRecord } from '../game-record.ts';
import { multiplierPill } from '../roll-history.ts';
import { createScreen, type Screen } from '../screen.ts';
import { type GenerationGame, runGenerationGame } from './generation.ts';
import { runHandGame } from './hand.ts';
import type { HandGame } from './hand-game.ts';
import { type IntervalGame, runIntervalGame } from './interval.ts';

/** A game as the frame loads it. */
export interface GameModule {
  readonly id: string;
  mount(content: HTMLElement, frame: Frame): GameDriver;
}

/** Every result that is drawn joins the last ones above the game. */
function listing<R extends Outcome>({ draw, pill }: Pick<Play<never, R>, 'draw' | 'pill'>, screen: Screen) {
  return (result: R) => {
    draw(result);
    const shown = pill ? pill(result) : multiplierPill(result.multiplier);
    if (shown) screen.history.add(shown);
  };
}

export function intervalGame<C, R extends Outcome>(game: IntervalGame<C, R>): GameModule {
  return gameModule(game, (screen, desk) => {
    const own = game.build(screen, desk);
    const play = { ...own, draw: listing(own, screen) };
    return [play, runIntervalGame(game, play, screen, desk)];
  });
}

export function generationGame<C, R extends Outcome>(game: GenerationGame<C, R>): GameModule {
  return gameModule(game, (screen, desk) => {
    const own = game.build(screen, desk);
    const play = { ...own, draw: listing(own, screen) };
    return [play, runGenerationGame(game, play, screen, desk)];
  });
}

export function handGame<C, S, R extends Outcome>(game: HandGame<C, S, R>): GameModule {
  return gameModule(game, (screen, desk) => {
    const own = game.build(screen, desk);
    const play = { ...own, draw: listing(own, screen) };
    return [play, runHandGame(game, play, screen, desk)];
  });
}

const PATIENCE_MS = 5000;
const OBSTACLES = {
  computer: 'The computer is busy. Bets leave when it has time for them.',
  casino: 'The casino can’t be reached. No bet leaves until it answers.',
  seed: 'Bets wait for a new seed. It comes when no hand is open in any window.',
};

const NO_NUMBER = 'The public number of a bet has not come: no bet-ID rule was applied to it.';

/** A casino that is silent looks like a run that goes on, while each bet may have been placed. */
function sendImpatiently(frame: Frame, screen: Screen): Frame['send'] {
  const waits = new Set<() => void>();
  let isSilent = false;
  let told = '';
  /** Why a run has ended, perhaps with a bet that nobody knows of, has to stand there again. */
  let covered = screen.said;
  return async (gameId, body, verb, watch) => {
    const endWait = () => {
      stopLooking();
      waits.delete(endWait);
      screen.showBusy(frame.whatHoldsBetsUp() === 'computer');
      if (!isSilent || waits.size > 0) return;
      isSilent = false;
      if (screen.said.text !== told) return;
      const isEnd = screen.runState() !== 'running' && covered.text !== '';
      const { text, tone } = isEnd ? covered : { text: 'No bet waits for an answer any more.' };
      screen.say(text, tone);
    };
    waits.add(endWait);
    const stopLooking = frame.every(PATIENCE_MS, () => {
      if (watch?.isKnown?.()) return endWait();
      isSilent = true;
      const obstacle = frame.whatHoldsBetsUp();
      const text = obstacle
        ? OBSTACLES[obstacle]
        : `The casino is silent. Bets without an answer: ${waits.size}`;
      if (screen.said.text !== told) covered = screen.said;
      told = text;
      screen.say(text, obstacle === 'seed' ? 'note' : 'error');
    });
    try {
      return await frame.send(gameId, body, verb, watch);
    } finally {
      endWait();
    }
  };
}

type Started = readonly [Pick<Play<never, never>, 'settings'>, Engine];

function gameModule(game: GameRecord, run: (screen: Screen, desk: Desk) => Started): GameModule {
  return {
    id: game.id,
    mount(content, frame) {
      const screen = createScreen(content, frame, game);
      const panels = createPanels(screen.right, frame.params);
      const desk = {
        ...frame,
        ...panels,
        send: sendImpatiently(frame, screen),
      };
      desk.missingHouseBets.listen(() => {
        if (!desk.rhPanel.evaluateBetId('').enabledAny) return;
        const end = screen.runState() === 'running' ? '' : screen.said.text;
        if (!end.includes(NO_NUMBER)) screen.say(`${end} ${NO_NUMBER}`.trim(), 'error');
      });
      const [{ settings = {} }, engine] = run(screen, desk);
      // The run has heard of it first, and says why it ends.
      desk.strangers.listen(() => screen.runState() === 'running' && engine.stop());
      const showStake = (stake: number) => {
        const shown = frame.unit.toDisplay(stake, frame.unit.currency);
        if (shown !== null) screen.amount.write(shown);
        screen.amount.input.disabled = true;
      };
      const showing = (stake: GivenStake) => {
        let last = Number.NaN;
        return () => {
          const amount = stake();
          if (amount !== last) showStake(amount);
          last = amount;
          return amount;
        };
      };
      const start: Engine['start'] = (stake) => {
        screen.amount.input.disabled = stake !== undefined;
        return engine.start(stake && showing(stake));
      };
      return createDriver(
        settings,
        { ...engine, start },
        {
          state: screen.runState,
          betIdRules: panels.rhPanel.rules,
          hasRules: () =>
            panels.betLimit.getLimit() > 0 ||
            panels.rhPanel.evaluateBetId('').enabledAny ||
            screen.hasStopRule(),
          keepBetCount: panels.betLimit.keepIn,
          restRules: screen.restStopRules,
          showStake,
        },
      );
    },
  };
}
