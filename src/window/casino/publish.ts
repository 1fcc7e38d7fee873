import { StakeBrowserWebSocket } from './bridged-socket.ts';
import { HttpService } from './http-service.ts';
import { stakeFetch, stakeGraphqlRequest } from './request.ts';
import { WebSocketService } from './web-socket-service.ts';

/** Puts the casino clients on the page, under the names by which its scripts look them up. */
export function publishCasinoClients(): void {
  globalThis.stakeFetch = stakeFetch;
  globalThis.stakeGraphqlRequest = stakeGraphqlRequest;
  globalThis.HttpService = HttpService;
  globalThis.WebSocketService = WebSocketService;
  globalThis.VornStakeWebSocket = StakeBrowserWebSocket;
}
