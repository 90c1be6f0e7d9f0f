const MINUTE_MS = 60_000;

/** If a recorded visit is longer, its end was missed. */
export const LONGEST_VISIT_MS = 12 * 60 * MINUTE_MS;

/** In milliseconds. */
export interface Span {
  start: number;
  end: number;
}

export const wholeMinutes = ({ start, end }: Span): number => Math.floor((end - start) / MINUTE_MS);

export function unionMinutes(spans: readonly Span[]): number {
  let [total, coveredUntil] = [0, -Infinity];
  for (const { start, end } of [...spans].sort((a, b) => a.start - b.start)) {
    total += Math.max(end - Math.max(start, coveredUntil), 0);
    coveredUntil = Math.max(coveredUntil, end);
  }
  return Math.round(total / MINUTE_MS);
}
