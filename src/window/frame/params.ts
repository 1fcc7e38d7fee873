import { isRecord } from '../../common/json.ts';
import { accountOf, type GameParams } from '../../common/session.ts';
import { SHARED_KEYS } from '../home/stored-login.ts';
import { recall } from '../remember.ts';
import { recallChoice } from '../wallet/preferences.ts';

export interface ParamSources {
  readonly query: string;
  readonly storage: Pick<Storage, 'getItem'>;
}

const FROM_QUERY = ['apiUrl', 'userAgent', 'userName', 'gameId', 'gameName', 'selectedCurrency'] as const;

/**
 * Returns the parameters of a game window. The message of the main process comes first, then the address,
 * then local storage. Only the player's last choice of currency overrides them all. The token and the cookies
 * come from the message alone.
 */
export function resolveGameParams(
  message: Partial<GameParams>,
  { query, storage }: ParamSources,
): Partial<GameParams> {
  const asked = new Map(new URLSearchParams(query));
  const params: Record<string, unknown> = { ...message };
  for (const name of FROM_QUERY) params[name] ||= asked.get(name) || undefined;
  if (!('challengePlan' in params) && asked.has('challengePlan'))
    params.challengePlan = asked.get('challengePlan');
  if ('challengePlan' in params) params.challengePlan = readPlan(params.challengePlan);

  const stored = (key: string) => recall(key, storage) || undefined;
  params.apiUrl ||= stored(SHARED_KEYS.apiUrl);
  params.userAgent ||= stored(SHARED_KEYS.userAgent);
  const account = accountOf(params as Partial<GameParams>);
  params.selectedCurrency = recallChoice('selectedCurrency', account, storage) || params.selectedCurrency;

  params.betIntervalMs = readInterval(params.betIntervalMs) ?? readInterval(asked.get('betIntervalMs'));
  return params;
}

function readInterval(value: unknown): number | undefined {
  const isGiven = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '');
  return isGiven && Number.isFinite(Number(value)) ? Number(value) : undefined;
}

/** An unreadable plan is marked as invalid, so that it isn't taken for a window without a challenge. */
function readPlan(plan: unknown): object {
  let value = plan;
  if (typeof plan === 'string') {
    try {
      value = JSON.parse(plan);
    } catch {
      value = null;
    }
  }
  return isRecord(value) ? value : { invalid: true };
}
