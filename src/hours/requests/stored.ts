import { storage } from '@/platform/storage';
import { assertCurrent, type HoursScope } from './scope';

// What the phone keeps for each member: lists that it makes itself, and copies of what was loaded.

/** How long a stored list may be, in characters. A phone's storage is small. */
export const MOST_STORED_CHARACTERS = 400_000;

const BROKEN = 'time_storage_invalid';

function valueOf(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** Null if nothing is stored. Throws for a broken value until a new one is written. */
export async function readStored<Value>(
  member: HoursScope,
  key: string,
  isValid: (value: unknown) => value is Value,
): Promise<Value | null> {
  const text = await storage.get(key);
  assertCurrent(member);
  if (text === null) return null;
  const value = valueOf(text);
  if (!isValid(value)) throw new Error(BROKEN);
  return value;
}

export async function writeStored(member: HoursScope, key: string, value: unknown): Promise<void> {
  assertCurrent(member);
  await storage.set(key, JSON.stringify(value));
  assertCurrent(member);
}

export interface StoredList<Item> {
  name: string;
  /** Whether it is an item of this member. */
  isItem: (item: unknown, member: HoursScope) => item is Item;
}

const keyOf = ({ name }: { name: string }, { key }: HoursScope): string => `${name}:${key}`;

export async function readList<Item>(list: StoredList<Item>, member: HoursScope): Promise<Item[]> {
  const isValid = (value: unknown): value is Item[] =>
    Array.isArray(value) && value.every((item) => list.isItem(item, member));
  return (await readStored(member, keyOf(list, member), isValid)) ?? [];
}

/** Call it only within `locked`. */
export const writeList = <Item>(list: StoredList<Item>, member: HoursScope, items: Item[]): Promise<void> =>
  writeStored(member, keyOf(list, member), items);

/**
 * Removes what can't be read. Otherwise the list would stay broken for ever, as no load replaces it. Call it only
 * within `locked`.
 */
export async function mendList<Item>(list: StoredList<Item>, member: HoursScope): Promise<void> {
  const text = await storage.get(keyOf(list, member));
  if (text === null) return;
  const value = valueOf(text);
  const items = Array.isArray(value) ? value.filter((item) => list.isItem(item, member)) : [];
  if (JSON.stringify(items) !== text) await writeList(list, member, items);
}

let loads = 0;
/** The load that each copy comes from. */
const newestOf = new Map<string, number>();

/** Call it as a load begins, and pass its number to `writeCopy`. */
export const nextLoadNumber = (): number => ++loads;

/** Stores what was loaded, unless a later load was quicker. Call it only within `locked`. */
export async function writeCopy(
  member: HoursScope,
  key: string,
  value: unknown,
  load: number,
): Promise<void> {
  if (load < (newestOf.get(key) ?? 0)) return;
  newestOf.set(key, load);
  await writeStored(member, key, value);
}
