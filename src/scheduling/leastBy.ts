/** The item with the least value; of equals, the first. Throws for an empty list. */
export const leastBy = <T>(items: readonly T[], value: (item: T) => number): T =>
  items.reduce((best, item) => (value(item) < value(best) ? item : best));
