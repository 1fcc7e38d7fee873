export interface Provider {
  /** The casino's name for the provider's group of games. */
  readonly slug: string;
  readonly name: string;
  /** At most this many games are loaded. */
  readonly totalSlots: number;
}

const MANY_SLOTS = 200;

/** In the order in which their slots are loaded. */
export const PROVIDERS: readonly Provider[] = (
  [
    ['pragmatic-play', 'Pragmatic Play', 722],
    ['hacksaw-gaming', 'Hacksaw Gaming', 300],
    ['hacksaw-openrgs', 'Hacksaw OpenRGS'],
    ['backseat-gaming', 'Backseat Gaming'],
    ['bullshark-games', 'Bullshark Games'],
    ['no-limit-city', 'No Limit City'],
    ['push-gaming', 'Push Gaming'],
    ['relax-gaming', 'Relax Gaming'],
    ['print-studios', 'Print Studios'],
    ['play-n-go', "Play'n GO"],
    ['popiplay', 'PopiPlay'],
    ['b-gaming', 'B Gaming'],
    ['slotmill', 'Slotmill'],
    ['titan-gaming', 'Titan Gaming'],
    ['twist-gaming', 'Twist Gaming'],
    ['thunderkick', 'Thunderkick'],
    ['massive-studios', 'Massive Studios'],
    ['big-time-gaming', 'Big Time Gaming'],
    ['shady-lady', 'Shady Lady'],
    ['elk-studios', 'ELK Studios'],
    ['fat-panda', 'Fat Panda'],
    ['peter-sons', 'Peter Sons'],
    ['avatarux', 'AvatarUX'],
    ['mirror-image-gaming', 'Mirror Image Gaming'],
    ['red-tiger', 'Red Tiger'],
    ['quickspin', 'Quickspin'],
    ['atomic-gaming', 'Atomic Gaming'],
    ['madlab-gaming', 'Madlab Gaming'],
    ['paradice-gaming', 'Paradice Gaming'],
  ] as const
).map(([slug, name, totalSlots = MANY_SLOTS]) => ({ slug, name, totalSlots }));
