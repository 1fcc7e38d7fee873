import type { Sample } from '../sample.ts';

export const slide: Sample = {
  async begin(page, amount) {
    await page.type('#slideBet1Amount', amount);
    await page.type('#slideBet1Target', '1.5');
    await page.click('#slideAddBet');
    await page.type('#slideBet2Target', '2');
    await page.click('#slideAddBet');
    await page.type('#slideBet3Target', '10');
  },
};
