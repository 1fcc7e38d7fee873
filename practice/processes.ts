import { execFileSync } from 'node:child_process';
import { readdirSync, readFileSync } from 'node:fs';

/** The kernel counts CPU time in hundredths of a second. */
const TICKS = 100;

export interface Load {
  /** Seconds of one core. */
  readonly cpu: number;
  readonly bytes: number;
}

/** Returns all processes that this one has started, directly or indirectly. Works only on Linux. */
function children(): { readonly id: number; readonly cpu: number }[] {
  const parents = new Map<number, { parent: number; cpu: number }>();
  for (const name of readdirSync('/proc').filter((entry) => /^\d+$/.test(entry))) {
    const stat = read(`/proc/${name}/stat`);
    // The program's name is in brackets and may contain spaces, so the fields are read after it.
    const fields = stat
      .slice(stat.lastIndexOf(')') + 2)
      .split(' ')
      .map(Number);
    if (stat) parents.set(Number(name), { parent: fields[1]!, cpu: (fields[11]! + fields[12]!) / TICKS });
  }
  const isOurs = (id: number): boolean => {
    const parent = parents.get(id)?.parent;
    return parent !== undefined && (parent === process.pid || isOurs(parent));
  };
  return [...parents].filter(([id]) => isOurs(id)).map(([id, { cpu }]) => ({ id, cpu }));
}

/** Returns the CPU time that the child processes have used so far, and their current memory. */
export function loadOfChildren(): Load {
  const ours = children();
  // Memory that several processes share is counted only once.
  const held = ours.map(({ id }) =>
    Number(/^Pss:\s*(\d+)/m.exec(read(`/proc/${id}/smaps_rollup`))?.[1] ?? 0),
  );
  return {
    cpu: ours.reduce((sum, { cpu }) => sum + cpu, 0),
    bytes: held.reduce((sum, kilobytes) => sum + kilobytes * 1024, 0),
  };
}

/**
 * Limits this process, and all that it starts later, to two of its cores. Returns their numbers. They need not
 * be the first ones of the machine: a container may have only some of the others.
 */
export function keepToTwoCores(): readonly number[] {
  const [, list = ''] = /^Cpus_allowed_list:\s*(.+)/m.exec(read('/proc/self/status')) ?? [];
  const cores = list.split(',').flatMap((range) => {
    const [first = 0, last = first] = range.split('-').map(Number);
    return Array.from({ length: last - first + 1 }, (_, i) => first + i);
  });
  const kept = cores.slice(0, 2);
  execFileSync('taskset', ['-a', '-p', '-c', kept.join(), String(process.pid)]);
  return kept;
}

/** Returns the seconds that these cores have worked for other programs. Only differences are exact. */
export function workForOthers(kept: readonly number[]): number {
  const [idle, waiting] = [3, 4];
  const cores = read('/proc/stat').match(new RegExp(`(?<=^cpu(${kept.join('|')}) ).+`, 'gm')) ?? [];
  const busy = cores.flatMap((times) =>
    times.split(' ').flatMap((time, column) => (column === idle || column === waiting ? [] : Number(time))),
  );
  const { user, system } = process.cpuUsage();
  const ours = children().reduce((sum, { cpu }) => sum + cpu, (user + system) / 1e6);
  return busy.reduce((sum, time) => sum + time, 0) / TICKS - ours;
}

/** Returns the ids of the child processes whose command line contains this word. */
export function childrenWith(word: string): number[] {
  return children().flatMap(({ id }) => (read(`/proc/${id}/cmdline`).includes(word) ? [id] : []));
}

/** The browser starts a new network process at once. */
export function killNetworkProcess(): void {
  const ours = childrenWith('network.mojom');
  if (!ours.length) throw new Error('The browser has no network process.');
  for (const id of ours) process.kill(id, 'SIGKILL');
}

/** Returns an empty text if the process has ended. */
function read(path: string): string {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return '';
  }
}
