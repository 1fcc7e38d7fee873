/** "1 roll", "2 rolls": the word that belongs to a count. */
export const plural = (count: number, word: string) => (count === 1 ? word : `${word}s`);
