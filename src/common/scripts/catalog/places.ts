import { type Fields, isRecord } from '../../json.ts';

/** Scripts count places from 1, as the board shows them. The casino counts from 0. */
export function fromLabels(labels: readonly number[]): number[] {
  return labels.map((label) => label - 1);
}

/** A list with anything but places stays unchanged. */
function toLabels(value: unknown, last: number): unknown {
  const isPlace = (place: unknown) => Number.isInteger(place) && Number(place) >= 0 && Number(place) <= last;
  if (!Array.isArray(value)) return isPlace(value) ? Number(value) + 1 : value;
  return value.every(isPlace) ? value.map((place) => place + 1) : value;
}

/** The fields that hold places, each with its last place. They count from 0. */
type LastPlaces = Readonly<Record<string, number>>;

function label(record: Fields, lastPlaces: LastPlaces): Fields {
  const labelled = Object.entries(lastPlaces)
    .filter(([name]) => name in record)
    .map(([name, last]) => [name, toLabels(record[name], last)]);
  return { ...record, ...Object.fromEntries(labelled) };
}

/** Returns a function that makes the places in a casino state, and in its rounds, count from 1. */
export function withLabels(lastPlaces: LastPlaces, inRounds?: LastPlaces): (state: Fields) => Fields {
  return (state) => {
    const labelled = label(state, lastPlaces);
    if (!inRounds || !Array.isArray(state.rounds)) return labelled;
    const rounds = state.rounds.map((round) => (isRecord(round) ? label(round, inRounds) : round));
    return { ...labelled, rounds };
  };
}
