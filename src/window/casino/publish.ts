import { StakeBrowserWebSocket } from './bridged-socket.ts';
import { HttpService } from './http-service.ts';
import { stakeFetch, stakeGraphqlRequest } from './request.ts';
import { WebSocketService } from './web-socket-service.ts';

/** Puts the casino clients on the page, for its console: our own modules import them. */
export function publishCasinoClients(): void {
  globalThis.stakeFetch = stakeFetch;
  globalThis.stakeGraphqlRequest = stakeGraphqlRequest;
  globalThis.HttpService = HttpService;
  globalThis.WebSocketService = WebSocketService;
  globalThis.VornStakeWebSocket = StakeBrowserWebSocket;
}
