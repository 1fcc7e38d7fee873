import { every } from '../../common/clock.ts';
import type { SocketSupervisor } from '../casino/socket-supervisor.ts';
import { element, setText } from '../dom.ts';

const LINK_CHECK_MS = 1000;

/** Shows the logo and the player's name. Screen readers also find the heading of the window here. */
export function createNameplate(userName: string): HTMLElement {
  return element(
    'div',
    { class: 'user-info' },
    element('h1', { class: 'spoken' }, 'Vorn Vizirivar'),
    element('img', { class: 'logo', src: '/images/logo.svg', alt: '' }),
    element(
      'span',
      { class: 'username-label' },
      element('span', {}, 'Signed in as '),
      element('b', {}, userName),
    ),
  );
}

/** Like `createNameplate`, and also shows whether the live feed is connected. `end` stops the updates. */
export function createUserInfo(
  userName: string,
  live: SocketSupervisor,
): [info: HTMLElement, end: () => void] {
  const link = element('span', { class: 'link-state', role: 'status' });
  const info = createNameplate(userName);
  info.append(link);
  const show = () => {
    link.classList.toggle('live', live.isConnected);
    setText(link, live.isConnected ? 'Live' : 'Connecting...');
  };
  show();
  return [info, every(LINK_CHECK_MS, show)];
}
