import { actionButton, element } from '../dom.ts';
import { NAMELESS } from './login.ts';
import type { CasinoProfile } from './profiles.ts';

export interface ProfileActions {
  readonly signIn: (profile: CasinoProfile) => void;
  readonly edit: (profile: CasinoProfile) => void;
  readonly remove: (profile: CasinoProfile) => void;
  readonly add: () => void;
}

export function drawProfiles(
  grid: HTMLElement,
  profiles: readonly CasinoProfile[],
  actions: ProfileActions,
): void {
  const add = actionButton(
    actions.add,
    { class: 'profile-bubble add' },
    element('span', { class: 'profile-bubble-circle', 'aria-hidden': 'true' }, '+'),
    element('span', { class: 'profile-bubble-name' }, 'Another login'),
  );
  grid.replaceChildren(...profiles.map((profile) => drawProfile(profile, actions)), add);
}

function drawProfile(profile: CasinoProfile, actions: ProfileActions): HTMLElement {
  const name = profile.name || NAMELESS;
  const bubble = actionButton(
    () => actions.signIn(profile),
    { class: 'profile-bubble' },
    element('span', { class: 'profile-bubble-circle', 'aria-hidden': 'true' }, name.charAt(0).toUpperCase()),
    element('span', { class: 'profile-bubble-name' }, name),
    element('span', { class: 'profile-bubble-meta' }, profile.server),
  );

  const action = (label: string, className: string, act: (profile: CasinoProfile) => void) =>
    actionButton(() => act(profile), { class: `link ${className}`, 'aria-label': `${label} ${name}` }, label);
  // The actions are beside the bubble, because a button can't contain other buttons.
  return element(
    'div',
    { class: 'profile' },
    bubble,
    element(
      'div',
      { class: 'profile-bubble-actions' },
      action('Edit', 'profile-edit', actions.edit),
      action('Remove', 'profile-remove', actions.remove),
    ),
  );
}
