import { endingsOf, wantsBetId } from '../../../common/challenges/bet-id.ts';
import { DEFAULT_MAX_AGE_MS } from '../../../common/challenges/derive.ts';
import type { ChallengeRuleConfig } from '../../../common/challenges/rule.ts';
import type { ChallengePlan } from '../../../common/challenges/run.ts';
import { type ChallengeAmount, minimumStake } from '../../../common/challenges/stake.ts';
import { getConfig, isWithin } from '../../../common/challenges/target.ts';
import { type Fields, isSame } from '../../../common/json.ts';
import type { GameDriver } from '../../games/kit/driver.ts';
import type { RhSettings } from '../../panels/rh-rules.ts';
import type { PlayerWallet } from '../../wallet/player-wallet.ts';
import { setupFor } from '../setups.ts';

export interface Prepared {
  /** Sets the game to the rules again, because the player may have changed its controls. */
  readonly set: () => void;
  /** Whether the game is still set to the rules. The player may change all other controls. */
  readonly isSet: () => boolean;
  /** Returns the smallest stake that counts, at the current rates. Null: there is no rate. */
  readonly quote: () => ChallengeAmount | null;
  readonly fulfils: (bet: Fields) => boolean;
}

/** For example "0.1 USDT". */
export function describeStake({ quote }: Prepared): string {
  const { coinAmount = 0, currency = '' } = quote() ?? {};
  return `${coinAmount} ${currency.toUpperCase()}`;
}

/** The player reads the message. */
export class PreparationError extends Error {}

/** Sets the controls of the game to the rules of the challenge. Places no bet. */
export async function prepareGame(
  plan: ChallengePlan,
  driver: GameDriver,
  wallet: Pick<PlayerWallet, 'view'>,
  now: number,
): Promise<Prepared> {
  const config = getConfig(plan.game ?? null);
  const minUSD = config?.minUSD;
  if (!config || !minUSD || JSON.stringify(config) !== JSON.stringify(plan.config)) {
    throw new PreparationError('The rules of this challenge are not valid.');
  }
  // A window may be reloaded long after the plan was made. Newer changes are checked before each bet.
  const isOfToday = [plan.preparedAt, plan.startMessageAt].every((time) =>
    isWithin(time, DEFAULT_MAX_AGE_MS, now),
  );
  if (!isOfToday) throw new PreparationError('The challenge changed or this preparation expired.');

  const setup = await setupFor(config);
  if ('refused' in setup) throw new PreparationError(setup.refused);
  if (driver.state !== 'idle') {
    throw new PreparationError('Finish the current hand before preparing another challenge.');
  }
  const quote = () => minimumStake(minUSD, wallet.view);
  const stake = quote();
  if (!stake) throw new PreparationError('The USD exchange rate is unavailable.');

  const set = () => {
    driver.betIdRules.write(showBetIdRules(config));
    const refused = driver.apply(setup.settings);
    if (refused) throw new PreparationError(`The game did not accept the setting "${refused}".`);
  };
  const isSet = () => {
    const now = driver.read();
    return Object.entries(setup.settings).every(([name, value]) => isSame(now[name], value));
  };
  set();
  driver.showStake(stake.coinAmount);
  return { set, isSet, quote, fulfils: setup.fulfils };
}

/** Returns the rules that the card "Mode RH" shows to the player. The run checks the numbers itself. */
function showBetIdRules(config: ChallengeRuleConfig): RhSettings {
  const { betId = {}, betIdParity } = config;
  const { contains = '', endsWithRanges = [] } = betId;
  const ends = endingsOf(betId).join(', ');
  return {
    enabled: wantsBetId(config),
    containsEnabled: contains !== '',
    contains,
    last3Enabled: false,
    last3: '',
    endsEnabled: ends !== '',
    ends,
    endsRangesEnabled: endsWithRanges.length > 0,
    endsRanges: endsWithRanges.map(({ min, max }) => `${min}-${max}`).join(', '),
    parityEnabled: betIdParity !== undefined,
    parity: betIdParity ?? 'even',
  };
}
