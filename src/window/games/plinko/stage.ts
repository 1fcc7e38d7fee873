import { outcomeOf } from '../../../common/outcome.ts';
import { Emitter, type Signal } from '../../../common/signal.ts';
import { actionButton, element } from '../../dom.ts';
import { walkWithArrows } from '../kit/controls/arrow-keys.ts';
import { capitalize } from '../kit/controls/fields.ts';
import { arrive } from '../kit/motion.ts';
import { multiplierPill, type RollHistory } from '../kit/roll-history.ts';
import { createBoard } from './board.ts';
import { binSide, formatMultiplier, landingBin, meetsTarget, type Path, type StopTarget } from './model.ts';
import { payTable, type Risk } from './paytables.ts';

export interface PlinkoStage {
  readonly elements: readonly HTMLElement[];
  /** The player has chosen this bin as the target of the stop rule. */
  readonly binPicked: Signal<number>;
  /** Shows the board of the next bet, and marks the bins where the run would stop. */
  show(risk: Risk, rows: number, target: StopTarget): void;
  /** Lets a ball fall. Without a path, or for another board, only adds the result to the latest results. */
  drop(result: { readonly risk: string; readonly path: Path | null; readonly multiplier: number }): void;
}

export function createPlinkoStage(summary: HTMLElement, history: RollHistory): PlinkoStage {
  const board = createBoard();
  const bins = element('div', { id: 'plinkoBins', role: 'group', 'aria-label': 'Bins: pick a target' });
  const binPicked = new Emitter<number>();
  let tiles: readonly HTMLElement[] = [];
  let shown = { risk: '', rows: 0 };

  const buildBins = (risk: Risk, rows: number) => {
    tiles = payTable(risk, rows).map((multiplier, bin) => {
      const side = binSide(bin, rows);
      const text = formatMultiplier(multiplier);
      const tile = actionButton(
        () => binPicked.emit(bin),
        { class: `plinko-bin risk-${risk}`, title: `Bin ${bin + 1} | ${side}` },
        element('span', {}, text),
      );
      tile.style.setProperty('--from-middle', String(Math.abs(2 * bin - rows) / rows));
      tile.style.setProperty('--letters', String(text.length));
      return tile;
    });
    walkWithArrows(tiles, tiles.length);
    bins.replaceChildren(...tiles);
  };

  const record = (multiplier: number) => history.add(multiplierPill(multiplier));
  const land = (bin: number, multiplier: number) => {
    for (const [i, tile] of tiles.entries()) tile.classList.toggle('hit', i === bin);
    tiles[bin]!.dataset.outcome = outcomeOf(1, multiplier);
    arrive(tiles[bin]!, { translate: ['0 0', '0 7px', '0 0'] }, 180);
    record(multiplier);
  };

  return {
    elements: [board.element, bins],
    binPicked,
    show(risk, rows, target) {
      if (risk !== shown.risk || rows !== shown.rows) {
        board.setRows(rows);
        buildBins(risk, rows);
        shown = { risk, rows };
      }
      for (const [bin, multiplier] of payTable(risk, rows).entries()) {
        tiles[bin]!.classList.toggle('target', meetsTarget({ bin, multiplier, rows }, target));
      }
      const side = target.side ? ` | Side: ${target.side}` : '';
      summary.textContent = `Risk: ${capitalize(risk)} | Rows: ${rows} | Target: ${formatMultiplier(target.multiplier)}x${side}`;
    },
    drop({ risk, path, multiplier }) {
      if (path && risk === shown.risk && path.length === shown.rows) {
        board.drop(path, () => land(landingBin(path), multiplier));
      } else record(multiplier);
    },
  };
}
