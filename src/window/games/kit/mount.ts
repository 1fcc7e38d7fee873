import { createPanels } from '../../panels/panels.ts';
import type { Desk, Frame } from './desk.ts';
import type { Game, Outcome } from './game.ts';
import { type GenerationGame, runGenerationGame } from './generation.ts';
import { type IntervalGame, runIntervalGame } from './interval.ts';
import { createScreen, type Screen } from './screen.ts';

/** A game as the frame loads it. */
export interface GameModule {
  readonly id: string;
  mount(content: HTMLElement, frame: Frame): void;
}

export function intervalGame<C, R extends Outcome>(game: IntervalGame<C, R>): GameModule {
  return gameModule(game, (screen, desk) => runIntervalGame(game, game.build(screen, desk), screen, desk));
}

export function generationGame<C, R extends Outcome>(game: GenerationGame<C, R>): GameModule {
  return gameModule(game, (screen, desk) => runGenerationGame(game, game.build(screen, desk), screen, desk));
}

const PATIENCE_MS = 5000;

/** A casino that is silent looks like a run that goes on, while each bet may have been placed. */
function sendImpatiently(frame: Frame, screen: Screen): Frame['send'] {
  let open = 0;
  return async (gameId, body) => {
    open += 1;
    const endWaiting = frame.every(PATIENCE_MS, () => {
      screen.say(`The casino is silent. Bets without an answer: ${open}`, 'error');
    });
    try {
      return await frame.send(gameId, body);
    } finally {
      endWaiting();
      open -= 1;
    }
  };
}

function gameModule<C, R extends Outcome>(
  game: Game<C, R>,
  run: (screen: Screen, desk: Desk) => void,
): GameModule {
  return {
    id: game.id,
    mount(content, frame) {
      const screen = createScreen(content, frame.unit, game);
      const panels = createPanels(screen.right, frame.params);
      const desk = { ...frame, ...panels, send: sendImpatiently(frame, screen) };
      desk.missingHouseBets.listen(() => {
        if (!desk.rhPanel.evaluateBetId('').enabledAny) return;
        screen.say('The public number of a bet has not come: no bet-ID rule was applied to it.', 'error');
      });
      run(screen, desk);
    },
  };
}
