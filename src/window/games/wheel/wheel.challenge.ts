import { allowed, challengeSetup, likeliest } from '../kit/challenge.ts';
import { getConfig, risks, segmentCounts } from './model.ts';

export const setupFor = challengeSetup(
  { settings: ['risk', 'difficulty', 'segments'], goals: ['multiplier'] },
  (rule, pays) => {
    // The levels that the wheel has are read as its risk.
    if (rule.difficulty) {
      return rule.risk ? { refused: 'The Wheel risk and difficulty settings conflict.' } : null;
    }
    const wheels = allowed(Object.keys(risks), rule.risk).flatMap((risk) =>
      allowed(segmentCounts, rule.segments).map((segments) => getConfig(risk, segments)!),
    );
    const wheel = likeliest(wheels, ({ slots }) => slots.filter(pays).length / slots.length);
    if (!wheel) {
      return {
        refused: 'The Wheel multiplier is unavailable for the requested risk and segment settings.',
      };
    }
    return { settings: { risk: wheel.risk, segments: wheel.segments } };
  },
);
