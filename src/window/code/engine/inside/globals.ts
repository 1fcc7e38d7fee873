type Getters = Readonly<Record<string, () => unknown>>;

/** Defines a name that scripts can neither delete nor declare again. */
function define(name: string, descriptor: PropertyDescriptor): void {
  Object.defineProperty(globalThis, name, { enumerable: true, configurable: false, ...descriptor });
}

export function defineVariables(values: Readonly<Record<string, unknown>>): void {
  for (const [name, value] of Object.entries(values)) define(name, { value, writable: true });
}

export function defineConstants(values: Readonly<Record<string, unknown>>): void {
  for (const [name, value] of Object.entries(values)) define(name, { value, writable: false });
}

export function defineReadings(readings: Getters, refuse: (name: string, value: unknown) => void): void {
  for (const [name, get] of Object.entries(readings)) {
    define(name, { get, set: (value) => refuse(name, value) });
  }
}

/** Each alias reads and writes the variable that it stands for. */
export function defineAliases(aliases: Readonly<Record<string, string>>): void {
  for (const [name, target] of Object.entries(aliases)) {
    define(name, { get: () => variable(target), set: (value) => setVariable(target, value) });
  }
}

export function defineProperty(name: string, get: () => unknown, set: (value: unknown) => void): void {
  define(name, { get, set });
}

const names: Record<string, unknown> = globalThis as never;

export function variable(name: string): unknown {
  return names[name];
}

export function setVariable(name: string, value: unknown): void {
  names[name] = value;
}
