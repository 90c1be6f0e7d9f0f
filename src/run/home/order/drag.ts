// Where the rows of a list stand while one of them is dragged. Distances are in points, downwards.

export const sum = (heights: readonly number[]): number =>
  heights.reduce((total, height) => total + height, 0);

/** The row stays within the list. */
export const limitTravel = (heights: readonly number[], from: number, travel: number): number =>
  Math.min(Math.max(travel, -sum(heights.slice(0, from))), sum(heights.slice(from + 1)));

/** Returns the place that the dragged row would take. Another row counts as passed once half of it is covered. */
export function dropPlace(heights: readonly number[], from: number, travel: number): number {
  const ahead = travel > 0 ? heights.slice(from + 1) : heights.slice(0, from).reverse();
  const passed = ahead.filter((height, i) => Math.abs(travel) > sum(ahead.slice(0, i)) + height / 2).length;
  return from + Math.sign(travel) * passed;
}

export interface Move {
  from: number;
  to: number;
}

/** A row that the dragged one has passed gives way by one place. */
export function shiftOf(place: number, { from, to }: Move): -1 | 0 | 1 {
  if (from < place && place <= to) return -1;
  return to <= place && place < from ? 1 : 0;
}

export const moved = <Row>(rows: readonly Row[], { from, to }: Move): Row[] =>
  rows.toSpliced(from, 1).toSpliced(to, 0, rows[from]!);
