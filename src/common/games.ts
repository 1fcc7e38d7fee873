/** A request that bets. `resultKey` is the field of the answer that holds the bet. */
export interface Transport {
  readonly kind: 'rest' | 'graphql';
  readonly path: string;
  readonly resultKey: string;
  /** The name of the GraphQL mutation. */
  readonly operationName?: string;
}

interface GameEntry {
  readonly title: string;
  /** Begins the message about a game that can't be loaded. Default: the title and "UI error:". */
  readonly loadError?: string;
  /** The request that opens a bet. */
  readonly bet: Transport;
  /** The requests for the steps of an open hand. */
  readonly next?: Transport;
  readonly cashout?: Transport;
  /** Other fields of an answer that can hold a bet of this game. */
  readonly otherResultKeys?: readonly string[];
  /**
   * How a bet ends. `steps`: after several requests. `live`: with a round that the casino plays for all
   * players at once. Missing: with the answer to its request.
   */
  readonly course?: 'steps' | 'live';
  /** The id of the game's card and picture, if it is not the game's id. */
  readonly cardId?: string;
  /** Other spellings that are allowed everywhere. */
  readonly aliases?: readonly string[];
  /** Other names in the casino's answers and announcements. */
  readonly casinoNames?: readonly string[];
  readonly announcedAs?: readonly string[];
  /** The name in scripts that were written for older runtimes. */
  readonly scriptName?: string;
}

/** The answer to `primedice-x/bet` has the bet in `primediceXBet`. */
function rest(route: string): Transport {
  const resultKey = route.replace(/[-/](.)/g, (_, letter: string) => letter.toUpperCase());
  return { kind: 'rest', path: `/_api/casino/${route}`, resultKey };
}

function graphql(operationName: string, resultKey: string, path = '/_api/graphql'): Transport {
  return { kind: 'graphql', path, resultKey, operationName };
}

/** In the order of the home screen. */
const TABLE = {
  dice: { title: 'Dice', bet: rest('dice/roll'), otherResultKeys: ['diceBet'] },
  primedice: {
    title: 'Primedice',
    loadError: 'Primedice could not be loaded.',
    bet: rest('primedice-x/bet'),
    otherResultKeys: ['primediceBet'],
    aliases: ['prime-dice'],
    casinoNames: ['primedicex'],
  },
  diamonds: { title: 'Diamonds', loadError: 'Error loading game.', bet: rest('diamonds/bet') },
  keno: { title: 'Keno', bet: rest('keno/bet') },
  bars: { title: 'Bars', loadError: 'Bars could not be loaded.', bet: rest('bars/bet') },
  tarot: { title: 'Tarot', loadError: 'Tarot could not be loaded.', bet: rest('tarot/bet') },
  cases: { title: 'Cases', bet: rest('cases/bet') },
  wheel: { title: 'Wheel', bet: rest('wheel/spin'), casinoNames: ['wheels'] },
  roulette: { title: 'Roulette', bet: rest('roulette/bet'), announcedAs: ['ruleta'] },
  baccarat: { title: 'Baccarat', loadError: 'Baccarat could not be loaded.', bet: rest('baccarat/bet') },
  blackjack: {
    title: 'Blackjack',
    loadError: 'Blackjack could not be loaded.',
    bet: rest('blackjack/bet'),
    next: rest('blackjack/next'),
    course: 'steps',
    casinoNames: ['bj'],
  },
  flip: {
    title: 'Flip',
    bet: graphql('FlipBet', 'flipBet'),
    announcedAs: ['coinflip'],
    scriptName: 'coinflip',
  },
  rockpaperscissors: {
    title: 'Rock Paper Scissors',
    loadError: 'RPS UI error:',
    bet: rest('rock-paper-scissors/bet'),
    aliases: ['rock-paper-scissors'],
    casinoNames: ['rps', 'rockpaperscissor'],
    scriptName: 'rock-paper-scissors',
  },
  limbo: { title: 'Limbo', bet: rest('limbo/bet') },
  crash: {
    title: 'Crash',
    bet: graphql('MultiplayerCrashBet', 'multiplayerCrashBet', '/_api/v1/graphql'),
    course: 'live',
  },
  slide: {
    title: 'Slide',
    loadError: 'Slide could not be loaded.',
    bet: graphql('SlideBets', 'slideBets', '/_api/v1/graphql'),
    course: 'live',
  },
  drill: { title: 'Drill', bet: rest('drill/bet') },
  snake: {
    title: 'Snake',
    bet: rest('snakes/bet'),
    cardId: 'snakes',
    aliases: ['snakes'],
    scriptName: 'snakes',
  },
  packs: {
    title: 'Packs',
    loadError: 'Packs could not be loaded.',
    bet: rest('packs/bet'),
    scriptName: 'cardpacks',
  },
  darts: { title: 'Darts', loadError: 'Darts could not be loaded.', bet: rest('darts/bet') },
  videopoker: {
    title: 'Video Poker',
    loadError: 'Video Poker could not be loaded.',
    bet: rest('video-poker/bet'),
    next: rest('video-poker/next'),
    course: 'steps',
    cardId: 'video-poker',
    aliases: ['video-poker'],
    scriptName: 'video-poker',
  },
  hilo: {
    title: 'Hilo',
    bet: rest('hilo/bet'),
    next: rest('hilo/next'),
    cashout: rest('hilo/cashout'),
    course: 'steps',
  },
  tomeoflife: {
    title: 'Tome of Life',
    bet: graphql('TomeOfLifeBet', 'slotsTomeOfLifeBet'),
    aliases: ['tome-of-life'],
    casinoNames: ['slotstomeoflife'],
    scriptName: 'slots-tomeoflife',
  },
  scarab: {
    title: 'Scarab',
    bet: rest('slots/bet'),
    aliases: ['scarab-spin'],
    casinoNames: ['slots'],
    scriptName: 'slots-scarab',
  },
  samurai: {
    title: 'Samurai',
    bet: rest('slots-samurai/bet'),
    next: rest('slots-samurai/next'),
    course: 'steps',
    aliases: ['blue-samurai'],
    casinoNames: ['slotssamurai'],
    scriptName: 'slots-samurai',
  },
  mines: {
    title: 'Mines',
    bet: rest('mines/bet'),
    otherResultKeys: ['minesNext', 'minesCashout'],
    course: 'steps',
  },
  chicken: { title: 'Chicken', bet: rest('chicken/bet'), scriptName: 'crossover' },
  plinko: { title: 'Plinko', bet: graphql('PlinkoBet', 'plinkoBet') },
  pump: { title: 'Pump', bet: rest('pump/bet') },
  moles: { title: 'Moles', bet: rest('moles/autobet') },
  dragontower: {
    title: 'Dragon Tower',
    bet: rest('dragon-tower/bet'),
    aliases: ['dragon-tower'],
    scriptName: 'tower',
  },
} as const satisfies Readonly<Record<string, GameEntry>>;

export type GameId = keyof typeof TABLE;

export interface Game extends GameEntry {
  readonly id: GameId;
  readonly cardId: string;
}

export const GAMES: readonly Game[] = Object.entries<GameEntry>(TABLE).map(([id, entry]) =>
  Object.freeze({ cardId: id, ...entry, id: id as GameId }),
);

/** Sports has a card and a window, but is not one of the casino's in-house games. */
export const HOME_CARDS: readonly { readonly id: string; readonly name: string }[] = [
  { id: 'sports', name: 'Sports' },
  ...GAMES.map((game) => ({ id: game.cardId, name: game.title })),
];

/** The fields of an answer that can hold a bet, each with its game. */
export const RESULT_KEYS: ReadonlyMap<string, Game> = new Map(
  GAMES.flatMap((game) =>
    [game.bet, game.next, game.cashout]
      .flatMap((transport) => transport?.resultKey ?? [])
      .concat(game.otherResultKeys ?? [])
      .map((key): [string, Game] => [key, game]),
  ),
);

/** Where the name of a game comes from. This decides which spellings are allowed. */
export type Speaker = 'casino' | 'announcement' | 'catalog' | 'script';

interface Vocabulary {
  readonly fold: (name: string) => string;
  readonly games: ReadonlyMap<string, Game>;
}

function vocabulary(
  fold: (name: string) => string,
  namesOf: (game: Game) => readonly string[],
  games = GAMES,
): Vocabulary {
  const names = games.flatMap((game) =>
    [game.id, ...(game.aliases ?? []), ...namesOf(game)].map((name): [string, Game] => [fold(name), game]),
  );
  return { fold, games: new Map(names) };
}

const lowerCase = (name: string) => name.toLowerCase();

const VOCABULARIES: Readonly<Record<Speaker, Vocabulary>> = {
  casino: vocabulary(
    (name) => name.toLowerCase().replace(/[\s_-]/g, ''),
    (game) => game.casinoNames ?? [],
  ),
  announcement: vocabulary(
    (name) => name.toLowerCase().replace(/[^a-z0-9]/g, ''),
    (game) => [...(game.casinoNames ?? []), ...(game.announcedAs ?? [])],
    GAMES.filter((game) => game.course !== 'live'),
  ),
  catalog: vocabulary(lowerCase, () => []),
  script: vocabulary(lowerCase, (game) => (game.scriptName ? [game.scriptName] : [])),
};

const LONGEST_NAME = 64;

export function getGame(name: unknown, speaker: Speaker = 'casino'): Game | undefined {
  if (typeof name !== 'string' || name.length > LONGEST_NAME) return undefined;
  const { fold, games } = VOCABULARIES[speaker];
  return games.get(fold(name));
}
