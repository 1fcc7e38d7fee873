import { allowed, challengeSetup, likeliest } from '../kit/challenge.ts';
import { getConfig, risks, segmentCounts } from './model.ts';

export const prepareChallenge = challengeSetup(
  { settings: ['risk', 'segments'], goals: ['multiplier'] },
  (rule, pays) => {
    const wheels = allowed(Object.keys(risks), rule.risk).flatMap((risk) =>
      allowed(segmentCounts, rule.segments).map((segments) => getConfig(risk, segments)!),
    );
    const wheel = likeliest(wheels, ({ slots }) => slots.filter(pays).length / slots.length);
    return wheel && { settings: { risk: wheel.risk, segments: wheel.segments } };
  },
);
