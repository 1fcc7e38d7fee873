import { type Fate, stakeRequestNotSent } from '../../common/fate.ts';
import { fieldsOf } from '../../common/json.ts';
import { replyErrors } from '../../common/refusals.ts';
import { dataOf } from '../../common/replies.ts';
import type { CasinoAuth } from '../../common/session.ts';
import { NoResult, readFailure } from './answer.ts';
import { readReply } from './check-page.ts';
import { HttpService } from './http-service.ts';
import { windowSettings } from './window-settings.ts';

export interface ChatAnswer {
  readonly fate: Fate;
  /** Why the message is not in the chat, or may not be. Mostly in the casino's own words. */
  readonly why: string;
  /** See `Failure`. */
  readonly needsPlayer?: boolean;
}

/**
 * Posts a message in a chat room. Only the casino's own hosts receive it. `isPatient`: tries again if the
 * casino has certainly not taken the message.
 */
export async function postToChat(
  { accessToken, cookieHeader, userAgent, apiUrl }: Partial<CasinoAuth>,
  chatId: string,
  message: string,
  { isPatient = false } = {},
): Promise<ChatAnswer> {
  try {
    if (!accessToken || !apiUrl || !(await isCasino(apiUrl))) {
      throw stakeRequestNotSent('There is no login for the casino’s chat.');
    }
    const service = new HttpService(accessToken, cookieHeader, userAgent, apiUrl);
    const reply = await (isPatient
      ? service.sendChatMessageAsync(chatId, message)
      : service.sayOnceAsync(chatId, message));
    if (reply === null) throw stakeRequestNotSent('This chat room is not known.');
    assertTaken(readReply(reply));
    return { fate: 'answered', why: '' };
  } catch (error) {
    console.error('A chat message was not posted:', error);
    const { fate, why, needsPlayer } = readFailure(error);
    return { fate, why: fate === 'uncertain' ? 'Nobody knows whether it was posted.' : why, needsPlayer };
  }
}

async function isCasino(apiUrl: string): Promise<boolean> {
  const { casinoUrl, mirrors } = await windowSettings();
  if (!URL.canParse(apiUrl)) return false;
  const { protocol, host } = new URL(apiUrl);
  return protocol === 'https:' && [new URL(casinoUrl).host, ...mirrors].includes(host);
}

/** The casino returns an id for each message that it takes. Without an id or an error, nobody knows. */
function assertTaken(reply: unknown): void {
  const message = fieldsOf(dataOf(reply).sendMessage ?? fieldsOf(reply).sendMessage);
  const [error] = replyErrors(reply);
  if (message.id && !error) return;
  const fate = error && !message.id ? 'refused' : 'uncertain';
  throw new NoResult(fate, error?.message || 'The casino’s chat gave no reason.', reply);
}
