/** The item with the least value, the first of equals. There must be one. */
export const leastBy = <T>(items: readonly T[], value: (item: T) => number): T =>
  items.reduce((best, item) => (value(item) < value(best) ? item : best));
