import { lineSlot } from './line-slot.ts';

export const game = lineSlot({
  id: 'scarab',
  symbols: {
    regular: ['eye', 'ankh', 'jar', 'cobra', 'lotus', 'pyramid'],
    wild: 'sun',
    scatter: 'scarab',
  },
  request: ({ lines }, { currency, amount, identifier }) => ({ currency, amount, lines, identifier }),
});
