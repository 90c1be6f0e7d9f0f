/** Collects something for each pair of keys, such as a member and a day. */
export function createPairMap<Item>(make: () => Item) {
  const items = new Map<string, Map<string, Item>>();
  const of = (first: string): Map<string, Item> => items.get(first) ?? new Map<string, Item>();
  return {
    /** The pair's item, made at the first call. */
    at(first: string, second: string): Item {
      const item = of(first).get(second) ?? make();
      items.set(first, of(first).set(second, item));
      return item;
    },
    /** All items of a first key, by their second keys. */
    of: of as (first: string) => ReadonlyMap<string, Item>,
  };
}
