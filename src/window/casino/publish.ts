import { StakeBrowserWebSocket } from './bridged-socket.ts';
import { HttpService } from './http-service.ts';
import { stakeFetch, stakeGraphqlRequest } from './request.ts';
import { WebSocketService } from './web-socket-service.ts';

/** Publishes the clients for the console of the page. Our own modules import them directly. */
export function publishCasinoClients(): void {
  globalThis.stakeFetch = stakeFetch;
  globalThis.stakeGraphqlRequest = stakeGraphqlRequest;
  globalThis.HttpService = HttpService;
  globalThis.WebSocketService = WebSocketService;
  globalThis.VornStakeWebSocket = StakeBrowserWebSocket;
}
