export { setupFor } from './challenge.ts';
