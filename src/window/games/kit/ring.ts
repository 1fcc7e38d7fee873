/** Returns a point on a circle around 0, 0 for path data. Angles are in degrees, clockwise from the right. */
export function place(radius: number, degrees: number): readonly [x: string, y: string] {
  const radians = (degrees * Math.PI) / 180;
  return [(radius * Math.cos(radians)).toFixed(3), (radius * Math.sin(radians)).toFixed(3)];
}

/** Returns the path data of a sector of a ring around 0, 0. */
export function ringSector(inner: number, outer: number, from: number, size: number): string {
  const [a, b, c, d] = [
    place(inner, from),
    place(outer, from),
    place(outer, from + size),
    place(inner, from + size),
  ];
  return `M${a} L${b} A${outer} ${outer} 0 0 1 ${c} L${d} A${inner} ${inner} 0 0 0 ${a} Z`;
}

/** Returns where a turn from one angle to another ends. It goes forward, once around if both are equal. */
export function turnForward(from: number, to: number): number {
  const forward = (((to - from) % 360) + 360) % 360;
  // With rounding errors, equal angles may seem slightly apart. That is a whole turn too.
  return from + (forward <= 1e-7 || forward >= 360 - 1e-7 ? 360 : forward);
}
