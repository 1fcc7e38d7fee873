/** Returns "roll" for 1 and "rolls" for 2. */
export const plural = (count: number, word: string) => (count === 1 ? word : `${word}s`);
