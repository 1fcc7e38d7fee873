import type { Level } from '../../../common/choices.ts';
import { fieldsOf } from '../../../common/json.ts';
import { normalizeCurrency } from '../../../common/replies.ts';
import { element } from '../../dom.ts';
import type { Outcome } from '../kit/bet.ts';
import { capitalize } from '../kit/controls/fields.ts';
import { createLevelSelect } from '../kit/controls/levels.ts';
import { createMultiplierStop } from '../kit/controls/multiplier-stop.ts';
import { type Picks, randomPicks, readPicks, togglePick } from '../kit/controls/picks.ts';
import { strictGame } from '../kit/loops/mount.ts';
import { formatTimes, type MultiplierRule, reaches } from '../kit/multipliers.ts';
import { findMultipliers, isSameChoice, isSoundStop, MOST_PICKS, meetsStop, TILES } from './model.ts';
import { createBarsStage } from './stage.ts';

interface BarsChoices {
  readonly level: Level;
  readonly tiles: Picks;
  readonly stopRule: MultiplierRule;
}

interface BarsResult extends Outcome, BarsChoices {
  /** One for each of the thirty tiles. */
  readonly multipliers: readonly number[];
  readonly isTargetHit: boolean;
}

const INVALID = 'Check amount, difficulty and stop multiplier (at most two decimals).';

export const game = strictGame<BarsChoices, BarsResult>({
  id: 'bars',
  columns: ['BetId', 'Difficulty', 'Picks', 'Multiplier', 'Bet Size', 'Payout'],
  gridClass: 'bars-results-grid',
  advice: INVALID,

  build(screen, { unit }) {
    const difficulty = createLevelSelect('barsDifficulty');
    const again = element(
      'button',
      { type: 'button', id: 'barsRandom', class: 'button bars-action' },
      'Random',
    );
    const clear = element(
      'button',
      { type: 'button', id: 'barsClear', class: 'button bars-action' },
      'Clear',
    );
    const stop = createMultiplierStop({
      ids: { target: 'barsTarget', exact: 'barsStopTarget', minimum: 'barsStopAtLeast' },
      captions: { exact: 'Stop on a picked tile', minimum: 'Stop on a total or higher' },
    });
    const stage = createBarsStage(stop, screen.summary);
    screen.stage.classList.add('bars-stage');
    screen.stage.append(...stage.elements);
    screen.addControl(difficulty.row, element('div', { class: 'bars-actions' }, again, clear));
    screen.addStopRule(...stop.rows);

    let picks: Picks = [];
    const reset = () => stage.reset(difficulty.level() ?? 'easy', picks);
    const pick = (next: Picks) => {
      if (next === picks) return;
      picks = next;
      reset();
    };
    stage.clicked.listen((tile) => pick(togglePick(picks, tile, MOST_PICKS)));
    again.addEventListener('click', () => pick(randomPicks(MOST_PICKS, TILES, Math.random)));
    clear.addEventListener('click', () => pick([]));
    difficulty.select.addEventListener('change', reset);
    reset();

    return {
      settings: {
        difficulty: difficulty.setting,
        tiles: { read: () => picks, write: (tiles) => pick(readPicks(tiles, TILES).slice(0, MOST_PICKS)) },
        ...stop.settings,
      },
      mayStart() {
        // The board may still show the last result, whose tiles can differ from the current picks.
        reset();
        return true;
      },
      choices() {
        const level = difficulty.level();
        const stopRule = stop.rule();
        return level && picks.length > 0 && isSoundStop(stopRule) ? { level, tiles: picks, stopRule } : null;
      },
      whyNot: () => (picks.length > 0 ? INVALID : 'Pick one to five tiles.'),
      request: ({ level, tiles }, { amount, currency, identifier }) => ({
        currency,
        amount,
        identifier,
        difficulty: level,
        tiles,
      }),
      read(bet, basics, { level, tiles: picked, stopRule }) {
        const state = fieldsOf(bet.state);
        const tiles = readPicks(state.tiles, TILES);
        if (state.difficulty !== level || !isSameChoice(tiles, picked)) return null;
        if (normalizeCurrency(bet.currency) !== basics.currency) return null;
        const multipliers = findMultipliers(bet);
        return {
          ...basics,
          level,
          tiles,
          stopRule,
          multipliers,
          side: reaches(basics.multiplier, 1) ? 'win' : 'loss',
          isTargetHit: meetsStop(stopRule, { total: basics.multiplier, tiles, multipliers }),
        };
      },
      row: ({ amount, payout, currency, multiplier, level, tiles }) => [
        capitalize(level),
        tiles.map((tile) => tile + 1).join(', '),
        formatTimes(multiplier),
        unit.formatMoneyCell(amount, currency),
        unit.formatMoneyCell(payout, currency),
      ],
      localRule: ({ stopRule, isTargetHit }) => ({ enabled: stopRule.mode !== '', matched: isTargetHit }),
      draw: ({ level, tiles, multipliers, multiplier }) => stage.open(level, tiles, multipliers, multiplier),
    };
  },
});
