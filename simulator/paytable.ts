/** The multipliers of each difficulty. As a text, each has its own line: `easy 1.02 1.07 ...`. */
export type Paytable<Name extends string> = Readonly<Record<Name, readonly number[]>>;

export function readPaytable<Name extends string>(text: string): Paytable<Name> {
  const lines = text.trim().split('\n');
  return Object.fromEntries(
    lines.map((line) => {
      const [name, ...values] = line.trim().split(/\s+/);
      return [name, values.map(Number)];
    }),
  ) as Paytable<Name>;
}

export const namesOf = <Name extends string>(table: Paytable<Name>) => Object.keys(table) as Name[];
