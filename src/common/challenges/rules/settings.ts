/*
 * Reads the settings that a player chooses before a bet: `readLevels` takes the difficulty or the
 * risk, and `readChoices` takes counts, sides and rarities. Both write to the config through
 * `set`, so two different values for one setting become a doubt. The one goal written here is the
 * darts target, which depends on the level read just before it.
 */
import type { ChallengeRuleConfig, Side } from '../rule.ts';
import type { RuleReading } from './reading.ts';

type Risk = NonNullable<ChallengeRuleConfig['risk']>;

/** These games call their levels a risk. */
const RISKS: Partial<Record<ChallengeRuleConfig['game'], readonly string[]>> = {
  keno: ['low', 'medium', 'high'],
  wheel: ['low', 'medium', 'high'],
  plinko: ['low', 'medium', 'high', 'expert'],
};

export function readLevels(reading: RuleReading): void {
  const { game } = reading;
  const setLevel = ([word = '']: readonly (string | undefined)[]) => {
    const level = word.toLowerCase();
    // 'High mode' is a risk in plinko but a difficulty in darts. A level that the list of the game
    // lacks, like 'expert' in keno, also goes to the difficulty.
    if (RISKS[game]?.includes(level)) reading.set('risk', level as Risk);
    else reading.set('difficulty', level);
  };
  reading.take('{LEVEL} [-] (difficulty | mode | level)', setLevel);
  reading.take('(difficulty | mode | level) [of | : | =] {LEVEL}', setLevel);
  if (game === 'darts' && reading.config.difficulty === 'expert') {
    reading.take('[the] (center | centre) of [the] target', () =>
      reading.aim('multiplier', { mode: 'exact', value: 500, scope: 'total' }),
    );
  }
  if (game === 'keno') reading.take('keno');

  // 'Expert risk' is understood for plinko alone. In other games it stays in the text.
  const risk = game === 'plinko' ? '{low | medium | high | expert}' : '{low | medium | high}';
  const setRisk = ([word = '']: readonly (string | undefined)[]) =>
    reading.set('risk', word.toLowerCase() as Risk);
  reading.take(`${risk} [-] risk`, setRisk);
  reading.take(`risk [of | : | =] ${risk}`, setRisk);
  // Without a level, 'play on' stays in the text, so that the rules don't look fully understood.
  if (reading.config.difficulty || reading.config.risk) reading.take('play [on]');
}

type Unit = 'rows' | 'segments' | 'moles' | 'mines' | 'diamonds' | 'rounds' | 'eggs';
const UNIT =
  '{row | rows | segment | segments | mole | moles | mine | mines | diamond | diamonds | round | rounds | egg | eggs}';

export function readChoices(reading: RuleReading): void {
  // Drops a final 's' and adds one, so 'mine' and 'Mines' both set `mines`. A new word in `UNIT`
  // must form its key in the same way.
  const setCount = (count: string | undefined, unit = '') =>
    reading.set(`${unit.toLowerCase().replace(/s$/, '')}s` as Unit, Number(count));
  const choose = 'choose | choosing | use | using | select | selecting | set | setting | pick | picking';
  reading.take(`[${choose}] {N} ${UNIT} [in [the] [game] settings]`, ([count, unit]) =>
    setCount(count, unit),
  );
  // Here the unit comes before the number, as in 'mines: 3', so the groups are swapped.
  reading.take(`${UNIT} (of | : | = | to) {N}`, ([unit, count]) => setCount(count, unit));

  const setSide = ([side = '']: readonly (string | undefined)[]) =>
    reading.set('side', side.toLowerCase() as Side);
  reading.take('[on [the]] {left | middle | right | both} (side | card)', setSide);
  reading.take('(choose | select | pick | play | using | with) [a | the] {rock | paper | scissors}', setSide);
  reading.take('{common | uncommon | rare | epic | legendary | mythic} (card | item)', ([rarity = '']) =>
    reading.set('rarity', rarity.toLowerCase()),
  );
}
