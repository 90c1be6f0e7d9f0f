// What browsers from before 2024 lack, such as those of iPhones that get no iOS 17. Only these load this file. The
// package core-js would break `toString` of all functions, as it can't bear that Metro runs modules late.

function groupBy<Key, Item>(items: Iterable<Item>, keyOf: (item: Item, index: number) => Key) {
  const groups = new Map<Key, Item[]>();
  let index = 0;
  for (const item of items) {
    const key = keyOf(item, index++);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return groups;
}

function toReversed(this: unknown[]) {
  return [...this].reverse();
}

function toSpliced(this: unknown[], ...change: [start: number, count: number, ...added: unknown[]]) {
  const copy = [...this];
  copy.splice(...change);
  return copy;
}

function toWellFormed(this: string) {
  return this.replace(/[\uD800-\uDFFF]/gu, '\uFFFD');
}

const missing = [
  [Map, { groupBy }],
  [Array.prototype, { toReversed, toSpliced }],
  [String.prototype, { toWellFormed }],
] as const;
for (const [owner, functions] of missing) {
  for (const [name, value] of Object.entries(functions)) {
    if (!(name in owner)) Object.defineProperty(owner, name, { value, configurable: true, writable: true });
  }
}
