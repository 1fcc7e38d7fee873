import { type Fate, fateOf, stakeRequestNotSent } from '../../common/fate.ts';
import { isRecord } from '../../common/json.ts';
import { REFUSED } from '../../common/refusals.ts';
import type { CasinoAuth } from '../../common/session.ts';
import { HttpService } from './http-service.ts';
import { windowSettings } from './window-settings.ts';

/**
 * Says something in a chat room of the casino, once, and tells what became of it. Only the casino's own hosts ever
 * get it.
 */
export async function postToChat(
  { accessToken, cookieHeader, userAgent, apiUrl }: Partial<CasinoAuth>,
  chatId: string,
  message: string,
): Promise<Fate> {
  try {
    if (!accessToken || !apiUrl || !(await isCasino(apiUrl))) {
      throw stakeRequestNotSent('There is no login for the casino’s chat.');
    }
    const service = new HttpService(accessToken, cookieHeader, userAgent, apiUrl);
    const reply = await service.sendChatMessageAsync(chatId, message);
    if (reply === null) throw stakeRequestNotSent('This chat room is not known.');
    return wasSaid(reply) ? 'answered' : 'refused';
  } catch (error) {
    console.error('A chat message was not posted:', error);
    return fateOf(error, REFUSED.script);
  }
}

async function isCasino(apiUrl: string): Promise<boolean> {
  const { casinoUrl, mirrors } = await windowSettings();
  if (!URL.canParse(apiUrl)) return false;
  const { protocol, host } = new URL(apiUrl);
  return protocol === 'https:' && [new URL(casinoUrl).host, ...mirrors].includes(host);
}

/** The casino names every message that it has taken. */
function wasSaid(text: string): boolean {
  const reply: unknown = JSON.parse(text);
  if (!isRecord(reply) || (Array.isArray(reply.errors) && reply.errors.length > 0)) return false;
  const data = isRecord(reply.data) ? reply.data : reply;
  return isRecord(data.sendMessage) && Boolean(data.sendMessage.id);
}
