/*
 * Reduces a channel's messages to one state of its latest challenge. A new reader is made for each
 * call, so nothing is remembered between calls and the result depends on the messages and the
 * given time. It looks for the latest announcement with a countdown and for a start message that
 * is not older. Without either the state is 'waiting', and without a start it is 'countdown'.
 * After a start, the related messages are merged one by one into shared fields, and the sum is
 * judged at the end. Doubts from all steps meet in one set, which turns any phase but 'ended' into
 * 'review'.
 */
import {
  findGameHeadings,
  hasPublishedWinners,
  isChallengeEnded,
  isOtherChallenge,
  isOurChallenge,
  isStartPhrase,
  readCountdownMs,
  readMinimumBet,
} from './announcement.ts';
import type { ChallengeGame, ChallengePhase, ChallengeState } from './challenge.ts';
import { type Conditions, readConditions } from './eligibility.ts';
import { type NormalMessage, normalizeChannel, normalizeMessages } from './messages.ts';
import { parseGameRules } from './rules/parse.ts';
import { parseGameSections, readSectionHeading } from './sections.ts';

/** If a challenge was announced or started longer ago, its state can't be trusted. */
export const DEFAULT_MAX_AGE_MS = 6 * 60 * 60 * 1000;
/**
 * Serves both as the expected count until an announcement states one and as the highest count
 * accepted.
 */
const MOST_GAMES = 3;

/**
 * The states are made from copies of this. Freezing is shallow, so `games` may be shared by
 * several states and must not be changed in place.
 */
const NOTHING: ChallengeState = Object.freeze({
  phase: 'waiting',
  channel: null,
  sessionId: null,
  announcementAt: null,
  countdownTo: null,
  countdownRemainingMs: null,
  startMessageAt: null,
  lastUpdatedAt: null,
  deadlineAt: null,
  minUSD: null,
  games: [],
  expectedGames: MOST_GAMES,
  activeGameIndex: null,
  activeGame: null,
  eligibility: {},
  reviewReasons: [],
});

/** Reads the state of the latest challenge from the messages of its channel. */
export function derive(messages: unknown, channel: string, now: number): ChallengeState {
  const reading = new ChallengeReading(normalizeChannel(channel), now);
  return reading.read(messages);
}

/**
 * Null must be kept apart, because `new Date(null)` is the start of 1970.
 */
const toIso = (time: number | null) => (time === null ? null : new Date(time).toISOString());

/** Reads the messages once and collects all doubts. A single doubt stops automatic runs. */
class ChallengeReading {
  readonly #channel: string;
  readonly #now: number;
  readonly #reasons = new Set<string>();
  readonly #games = new Map<number, ChallengeGame>();
  #minUSD: number | null = null;
  #conditions: Conditions = { eligibility: {}, deadline: null, reasons: [] };
  #lastUpdate = 0;
  #expectedGames = MOST_GAMES;
  #isOver = false;
  /**
   * Stronger than `#isOver`: it also marks the games that are not pending as finished, with all
   * places taken.
   */
  #areWinnersPublished = false;

  constructor(channel: string, now: number) {
    this.#channel = channel;
    this.#now = now;
  }

  read(messages: unknown): ChallengeState {
    const state = { ...NOTHING, channel: this.#channel };
    // Something that is not a list must not look like a quiet channel, so the phase is 'review'
    // and not 'waiting'.
    if (!Array.isArray(messages)) return { ...state, phase: 'review', reviewReasons: ['invalid-snapshot'] };
    const { list, isWhole } = normalizeMessages(messages, this.#now);
    if (!isWhole) this.#doubt('invalid-snapshot');

    // This list keeps the messages about other challenges. They are needed later to tell whose
    // winners a message names.
    const all = list.filter((message) => message.channel === this.#channel);
    const ours = all.filter(({ text }) => !isOtherChallenge(text));
    // Taking the last match as the latest relies on the list running from old to new.
    const announcement = ours.findLast(({ text }) => readCountdownMs(text) !== null);
    // A start before the latest announcement belongs to an earlier challenge and must not start
    // this one.
    const recent = announcement ? ours.filter(({ published }) => published >= announcement.published) : ours;
    // 'Let the challenge begin' does not say whose challenge it is. Without an announcement, the
    // message must therefore name ours or a known game.
    const start = recent.findLast(
      ({ text }) =>
        isStartPhrase(text) && (announcement !== undefined || isOurChallenge(text) || namesGame(text)),
    );
    const anchor = start ?? announcement;
    if (!anchor) return this.#conclude(state, 'waiting');

    this.#lastUpdate = anchor.revised;
    if (announcement) this.#readAnnouncement(announcement);
    // Counted from the publication, not from a later edit. If 30 minutes were announced at 12:00,
    // this is 12:30, and at 12:20 there remain 600,000 ms.
    const countdownTo = announcement
      ? announcement.published + (readCountdownMs(announcement.text) ?? 0)
      : null;
    const session = {
      ...state,
      sessionId: `${this.#channel}:${anchor.id}`,
      announcementAt: toIso(announcement?.published ?? null),
      countdownTo: toIso(countdownTo),
      countdownRemainingMs: countdownTo === null ? null : Math.max(0, countdownTo - this.#now),
      startMessageAt: toIso(start?.published ?? null),
    };
    if (!start) {
      this.#checkAge(anchor);
      return this.#conclude(session, 'countdown');
    }

    // Messages are chosen by publication but applied by revision, so the latest edit has the last
    // word. A start message from 12:00 that was edited at 13:00 is applied after one from 12:30.
    const told = recent
      .filter((message) => message.published >= start.published && this.#belongs(message, start, all))
      .sort((a, b) => a.revised - b.revised || a.published - b.published);
    for (const message of told) this.#follow(message, isWinnersMessage(message, all));
    return this.#judge(session, start);
  }

  #doubt(...reasons: readonly string[]): void {
    for (const reason of reasons) this.#reasons.add(reason);
  }

  #readAnnouncement({ text, published }: NormalMessage): void {
    this.#readMinimumBet(text);
    // Only the doubts are taken. The games are read from the start message on.
    this.#doubt(...parseGameSections(text, null).reasons);
    this.#conditions = readConditions(text, published);
    this.#doubt(...this.#conditions.reasons);
    const words: Readonly<Record<string, number>> = { one: 1, two: 2, three: 3 };
    // The set holds numbers, so 'two' and '2' agree. Two different counts are a conflict, and a
    // count of 0 or 4 is unsupported; in both cases the default of 3 stays.
    const counts = new Set(
      [
        ...text.matchAll(
          /played\s+across\s+(\d+|one|two|three)\s+different\s+(?:stake\s+)?(?:vizirivar|originals)\s+games/gi,
        ),
      ].map(([, count = '']) => words[count.toLowerCase()] ?? Number(count)),
    );
    const [count] = counts;
    if (counts.size > 1) this.#doubt('conflicting-game-count');
    else if (count !== undefined && count >= 1 && count <= MOST_GAMES) this.#expectedGames = count;
    else if (count !== undefined) this.#doubt('unsupported-game-count');
  }

  #readMinimumBet(text: string): void {
    const { value, conflict } = readMinimumBet(text);
    if (conflict || (value !== null && this.#minUSD !== null && value !== this.#minUSD)) {
      this.#doubt('conflicting-minimum-bet');
    }
    // A message without a readable minimum keeps the known one. If 0.1 is followed by 0.2, the
    // later value is kept, but the doubt remains.
    this.#minUSD = value ?? this.#minUSD;
  }

  #belongs(message: NormalMessage, start: NormalMessage, all: readonly NormalMessage[]): boolean {
    const { text } = message;
    return (
      message === start ||
      isOurChallenge(text) ||
      findGameHeadings(text).length > 0 ||
      isChallengeEnded(text) ||
      isWinnersMessage(message, all)
    );
  }

  /** Updates the challenge with one message. */
  #follow({ text, published, revised }: NormalMessage, isWinners: boolean): void {
    // The time already holds the revision of the start message, which may be later than that of
    // the first message applied.
    this.#lastUpdate = Math.max(this.#lastUpdate, revised);
    // Must come before the sections are parsed, as they are given the minimum bet.
    this.#readMinimumBet(text);
    const { games, reasons } = parseGameSections(text, this.#minUSD);
    this.#doubt(...reasons);
    for (const game of games) this.#games.set(game.index, goOn(this.#games.get(game.index), game));
    this.#addConditions(readConditions(text, published));
    this.#areWinnersPublished ||= isWinners;
    this.#isOver ||= isWinners || isChallengeEnded(text);
  }

  #addConditions({ eligibility, deadline, reasons }: Conditions): void {
    const known = this.#conditions;
    // A condition that a message leaves out is no contradiction. Only values stated on both sides
    // are compared.
    const differs = (['excludePreviousParts', 'noRepeatedWinners'] as const).some(
      (key) => key in eligibility && key in known.eligibility && eligibility[key] !== known.eligibility[key],
    );
    if (differs) this.#doubt('eligibility-unconfirmed');
    if (deadline !== null && known.deadline !== null && deadline !== known.deadline) {
      this.#doubt('deadline-unconfirmed');
    }
    this.#doubt(...reasons);
    // Later statements win. The reasons are already in the set, so they are not carried on.
    this.#conditions = {
      eligibility: { ...known.eligibility, ...eligibility },
      deadline: deadline ?? known.deadline,
      reasons: [],
    };
  }

  #judge(session: ChallengeState, start: NormalMessage): ChallengeState {
    const games = [...this.#games.values()]
      .sort((a, b) => a.index - b.index)
      .map((game) => this.#complete(game));
    const expectedGames = this.#expectedGames;
    if (games.some(({ index }) => index > expectedGames)) this.#doubt('conflicting-game-count');

    const { deadline } = this.#conditions;
    // This is also true for an empty list. The comparison with the expected count, which is at
    // least 1, keeps that from ending the challenge.
    const areAllFinished = games.every(({ finished }) => finished);
    const isOver =
      this.#isOver ||
      (deadline !== null && this.#now >= deadline) ||
      (games.length === expectedGames && areAllFinished);
    // Returns before the checks below, so gaps in the list raise no doubts once the challenge is
    // over.
    if (isOver) return this.#conclude({ ...session, games }, 'ended');

    // The sorted indexes must be 1, 2, 3 without a gap; 1 and 3 alone are not a row.
    const isRow = games.length > 0 && games.every(({ index }, place) => index === place + 1);
    if (!isRow) this.#doubt('incomplete-game-list');
    const activeGame = games.find(({ finished }) => !finished) ?? null;
    const isNextToCome = isRow && !activeGame && games.length < expectedGames;
    if (activeGame) {
      this.#doubt(...activeGame.reviewReasons);
      const earlier = games.filter(({ index }) => index < activeGame.index);
      if (earlier.length < activeGame.index - 1) this.#doubt('unconfirmed-game-order');
    } else if (!isNextToCome) {
      this.#doubt('active-game-unconfirmed');
    }
    this.#checkAge(start);
    // If games 1 and 2 of 3 are finished, the next index is 2 + 1 = 3. This holds because the
    // games form a row.
    const activeGameIndex = activeGame?.index ?? (isNextToCome ? games.length + 1 : null);
    const phase = activeGame?.pending || isNextToCome ? 'intermission' : 'active';
    return this.#conclude({ ...session, games, activeGame, activeGameIndex }, phase);
  }

  /** Reads the rules again, as the minimum bet may have become known after them. */
  #complete(game: ChallengeGame): ChallengeGame {
    const whole = { ...game, minUSD: this.#minUSD };
    const { config, reasons } = parseGameRules(whole);
    // The old doubt about the minimum bet is dropped, as the rules have just been parsed with the
    // value known now.
    const own = game.reviewReasons.filter((reason) => reason !== 'minimum-bet-unconfirmed');
    const isFinished = this.#areWinnersPublished && !game.pending;
    return {
      ...whole,
      config,
      reviewReasons: [...new Set([...own, ...reasons])],
      ...(isFinished && { finished: true, winners: game.capacity }),
    };
  }

  #checkAge({ published }: NormalMessage): void {
    // A countdown is measured from its announcement, a running challenge from its start. Exactly
    // six hours still pass.
    if (this.#now - published > DEFAULT_MAX_AGE_MS) this.#doubt('stale-session');
  }

  #conclude(state: ChallengeState, phase: ChallengePhase): ChallengeState {
    const reviewReasons = [...this.#reasons];
    // The reasons stay in the result even if the phase is 'ended'.
    return {
      ...state,
      phase: reviewReasons.length > 0 && phase !== 'ended' ? 'review' : phase,
      lastUpdatedAt: toIso(this.#lastUpdate || null),
      deadlineAt: toIso(this.#conditions.deadline),
      minUSD: this.#minUSD,
      expectedGames: this.#expectedGames,
      eligibility: this.#conditions.eligibility,
      reviewReasons,
    };
  }
}

/**
 * Updates a game with a newer message. An old message may be edited late, and a new one may only name the
 * winners. So a message about the same game never removes what is known.
 */
function goOn(known: ChallengeGame | undefined, told: ChallengeGame): ChallengeGame {
  // Another game under the same index replaces the known one entirely, but a mere placeholder does
  // not.
  if (!known || (known.game !== told.game && !told.pending)) return told;
  if (told.pending) return known;
  // The count and the finished flag are taken from the same message. Without a new count both stay
  // as known, and a new status can still finish the game.
  const { winners, finished } = told.winners === null ? known : told;
  const progress = { winners, capacity: told.capacity, finished: finished || told.finished };
  if (told.rules || !known.rules) return { ...told, ...progress };
  // The message has no rules, so its other doubts say nothing about the known ones. A doubtful
  // count still matters, as the progress is taken over.
  const doubts = told.reviewReasons.filter((reason) => reason === 'invalid-winner-count');
  return { ...known, ...progress, reviewReasons: [...known.reviewReasons, ...doubts] };
}

function namesGame(text: string): boolean {
  return findGameHeadings(text).some(({ title }) => readSectionHeading(title).game !== null);
}

function isChallengeMessage({ text }: NormalMessage): boolean {
  return isOurChallenge(text) || (isStartPhrase(text) && namesGame(text));
}

/**
 * Whether the message names the winners of our challenge. If it doesn't say which one, the last challenge
 * that was mentioned before it counts.
 */
function isWinnersMessage(message: NormalMessage, all: readonly NormalMessage[]): boolean {
  if (!hasPublishedWinners(message.text)) return false;
  if (isChallengeMessage(message)) return true;
  // If ours is followed by a slot challenge and then by bare winners, the slot challenge is found
  // and the winners are not ours. With nothing before, they are not ours either. The message must
  // come from this same list, as it is found by identity.
  const before = all
    .slice(0, all.indexOf(message))
    .findLast((one) => isOtherChallenge(one.text) || isChallengeMessage(one));
  return before !== undefined && !isOtherChallenge(before.text);
}
