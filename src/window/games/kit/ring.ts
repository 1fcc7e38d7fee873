/** A point around 0, 0 as path data takes it. Angles in degrees, clockwise from the right. */
export function place(radius: number, degrees: number): readonly [x: string, y: string] {
  const radians = (degrees * Math.PI) / 180;
  return [(radius * Math.cos(radians)).toFixed(3), (radius * Math.sin(radians)).toFixed(3)];
}

/** The outline of a piece of a ring around 0, 0. */
export function ringSector(inner: number, outer: number, from: number, size: number): string {
  const [a, b, c, d] = [
    place(inner, from),
    place(outer, from),
    place(outer, from + size),
    place(inner, from + size),
  ];
  return `M${a} L${b} A${outer} ${outer} 0 0 1 ${c} L${d} A${inner} ${inner} 0 0 0 ${a} Z`;
}

/** From one angle on to another: always forward, and once around to the same again. */
export function turnForward(from: number, to: number): number {
  const forward = (((to - from) % 360) + 360) % 360;
  // What rounding leaves of no turn at all, or of a whole one.
  return from + (forward <= 1e-7 || forward >= 360 - 1e-7 ? 360 : forward);
}
