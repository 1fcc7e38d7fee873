import { outcomeOf } from '../../../common/outcome.ts';
import { plural } from '../../../common/plural.ts';
import { actionButton, element } from '../../dom.ts';

export interface PayoutTable {
  readonly element: HTMLElement;
  /** `hits`: of the last result. Null: there is none, or it had other payouts. */
  show(payouts: readonly number[], targetHits: number | undefined, hits: number | null): void;
}

/** Shows what each number of hits pays. A click on a payout makes it the target. */
export function createPayoutTable(choose: (hits: number) => void): PayoutTable {
  const payoutRow = element('div', { class: 'keno-payout-row' });
  const hitsRow = element('div', { class: 'keno-hits-row' });
  const root = element('div', { class: 'keno-payouts' }, payoutRow, hitsRow);
  let line: readonly number[] = [];

  function build(): void {
    root.style.setProperty('--columns', String(line.length));
    payoutRow.replaceChildren(
      ...line.map((multiplier, hits) =>
        actionButton(
          () => choose(hits),
          { class: 'keno-payout-cell number', 'data-hit': hits, disabled: hits === 0 },
          `${multiplier.toFixed(2)}x`,
        ),
      ),
    );
    hitsRow.replaceChildren(
      ...line.map((_, hits) => {
        const title = `${hits} ${plural(hits, 'hit')}`;
        // Read aloud, "2x" would sound like a payout.
        return element(
          'span',
          { class: 'keno-hit-cell number', role: 'img', 'aria-label': title, title },
          `${hits}x`,
        );
      }),
    );
  }

  return {
    element: root,
    show(payouts, targetHits, hits) {
      if (payouts !== line) {
        line = payouts;
        build();
      }
      for (const [i, cell] of payoutRow.querySelectorAll('button').entries()) {
        cell.classList.toggle('active', i === targetHits);
        if (i === hits) cell.dataset.outcome = outcomeOf(1, payouts[i]!);
        else delete cell.dataset.outcome;
      }
      for (const [i, cell] of [...hitsRow.children].entries()) cell.classList.toggle('active', i === hits);
    },
  };
}
