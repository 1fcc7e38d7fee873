import { isRecord } from '../../common/json.ts';
import { accountOf, type GameParams } from '../../common/session.ts';
import { SHARED_KEYS } from '../home/stored-login.ts';
import { recall } from '../remember.ts';
import { recallChoice } from '../wallet/preferences.ts';

/** Where a window's parameters may come from beside the message of the main process. */
export interface ParamSources {
  /** The query of the window's address. */
  readonly query: string;
  readonly storage: Pick<Storage, 'getItem'>;
}

const FROM_QUERY = ['apiUrl', 'userAgent', 'userName', 'gameId', 'gameName', 'selectedCurrency'] as const;

/**
 * The parameters of a game window. The message of the main process comes first, then the address, then local
 * storage; only the player's last choice of currency wins over them all. Token and cookies come from the
 * message alone.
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

/** A plan that can't be read is told apart from none. */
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
