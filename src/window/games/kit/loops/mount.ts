import { outcomeOfBet } from '../../../../common/outcome.ts';
import { createPanels } from '../../../panels/panels.ts';
import { endTyping } from '../../../typing.ts';
import type { Outcome } from '../bet.ts';
import type { Desk, Frame } from '../desk.ts';
import { createDriver, type Engine, type GameDriver, type GivenStake } from '../driver.ts';
import type { GameRecord } from '../game-record.ts';
import type { Play } from '../play.ts';
import { multiplierPill } from '../roll-history.ts';
import { createScreen, type Screen } from '../screen.ts';
import { runHandGame } from './hand.ts';
import type { HandGame } from './hand-game.ts';
import { type OneRequestGame, runIntervalGame, runStrictGame } from './one-request.ts';
import { tellWaits } from './waits.ts';

export interface GameModule {
  readonly id: string;
  mount(content: HTMLElement, frame: Frame): GameDriver;
}

/** Draws a result and adds it to the latest results above the game. */
function listing<R extends Outcome>({ draw, pill }: Pick<Play<never, R>, 'draw' | 'pill'>, screen: Screen) {
  return (result: R) => {
    draw(result);
    const shown = pill ? pill(result) : multiplierPill(result.multiplier);
    if (!shown) return;
    // As in the row: a "win" of the game can pay less than the stake.
    const side = outcomeOfBet(result.amount, result.payout, result.multiplier);
    screen.history.add({ ...shown, side });
  };
}

const oneRequestGame =
  (run: typeof runIntervalGame, more: Partial<GameRecord> = {}) =>
  <C, R extends Outcome>(game: OneRequestGame<C, R>): GameModule =>
    gameModule({ ...game, ...more }, (screen, desk) => {
      const own = game.build(screen, desk);
      const play = { ...own, draw: listing(own, screen) };
      return [play, run(game, play, screen, desk)];
    });

export const intervalGame = oneRequestGame(runIntervalGame);
export const strictGame = oneRequestGame(runStrictGame, { endsWithoutAmount: true });

export function handGame<C, S, R extends Outcome>(game: HandGame<C, S, R>): GameModule {
  return gameModule(game, (screen, desk) => {
    const own = game.build(screen, desk);
    const play = { ...own, draw: listing(own, screen) };
    return [play, runHandGame(game, play, screen, desk)];
  });
}

type Started = readonly [Pick<Play<never, never>, 'settings'>, Engine];

function gameModule(game: GameRecord, run: (screen: Screen, desk: Desk) => Started): GameModule {
  return {
    id: game.id,
    mount(content, frame) {
      const screen = createScreen(content, frame, game);
      const panels = createPanels(screen.right, frame.params);
      const desk = { ...frame, ...panels, ...tellWaits(frame, screen) };
      const [{ settings = {} }, engine] = run(screen, desk);
      // `Run` has its own listener, which was added earlier and tells the player the reason.
      desk.strangers.listen(() => screen.runState() === 'running' && engine.stop());
      /** Locks the amount field, which then only shows the stake. An unfinished entry is dropped. */
      const borrowAmount = () => {
        endTyping(screen.amount.input);
        screen.amount.input.disabled = true;
      };
      const showStake = (stake: number) => {
        const shown = frame.unit.toDisplay(stake, frame.unit.currency);
        borrowAmount();
        if (shown !== null) screen.amount.write(shown);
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
        if (stake) borrowAmount();
        else screen.amount.input.disabled = false;
        return engine.start(stake && showing(stake));
      };
      return createDriver(
        settings,
        { ...engine, start },
        {
          state: screen.runState,
          advanced: screen.advanced,
          betIdRules: panels.rhPanel.rules,
          hasRules: () =>
            panels.betLimit.getLimit() > 0 ||
            panels.rhPanel.evaluateBetId('').enabledAny ||
            screen.hasStopRule(),
          keepBetCount: panels.betLimit.keepIn,
          untickRules: screen.untickStopRules,
          showStake,
        },
      );
    },
  };
}
