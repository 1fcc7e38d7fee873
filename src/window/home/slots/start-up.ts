// The home window loads this module only if its home screen shows the slots.
export { keepCasinoSession } from './casino-session.ts';
export { openSlots } from './main-page.ts';
