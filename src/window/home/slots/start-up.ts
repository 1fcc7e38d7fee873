// What the home window needs beside its login to open with the slots. Otherwise nothing of it is loaded.
export { keepCasinoSession } from './casino-session.ts';
export { openSlots } from './main-page.ts';
