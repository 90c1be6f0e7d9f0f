import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { readKeptList } from '@/core/offline/keptList';
import { exclusively } from '@/platform/lock';
import { storage } from '@/platform/storage';
import type { BookingSeed } from '../types';

// The notes stay on this phone: a list for each member of each business, newest first.

const KEY_START = 'BUSH_JOURNAL_V4:';
/** The single list that older app versions kept, and the member who has taken it over. */
const OLDER_KEY = 'BUSH_JOURNAL_V3';
const OLDER_OWNER_KEY = 'BUSH_JOURNAL_V3_MIGRATION_OWNER';

/** A note of a possible job, taken in the field. */
export interface BushNote {
  id: string;
  name: string;
  address: string;
  details: string;
  service_type?: string | null;
  status: 'note' | 'converted';
  created_at: string;
  converted_at?: string;
}

/** Newest first. Throws if the stored list is damaged. */
export const getNotes = (): Promise<BushNote[]> => withNotes(async (notes) => notes, readList);

export function saveNote(
  name: string,
  address: string,
  details: string,
  extra: Readonly<Record<string, unknown>> = {},
): Promise<BushNote> {
  const note: BushNote = {
    id: `${Date.now()}-${Math.random().toString(36).slice(2)}`,
    name,
    address,
    details,
    ...extra,
    status: 'note',
    created_at: new Date().toISOString(),
  };
  return withNotes(async (notes, owner) => {
    await store(owner, [note, ...notes]);
    return note;
  });
}

export const deleteNote = (id: string): Promise<BushNote[]> =>
  withNotes(async (notes, owner) => {
    const left = notes.filter((note) => note.id !== id);
    await store(owner, left);
    return left;
  });

export const isUnbooked = ({ status }: Pick<BushNote, 'status'>): boolean => status !== 'converted';

export const countUnbooked = (notes: readonly BushNote[]): number => notes.filter(isUnbooked).length;

export function noteToBookingSeed({ id, name, address, details, service_type }: BushNote): BookingSeed {
  return { id, name, address, details, service_type };
}

/**
 * Gives the signed-in member's list to one task at a time. Otherwise, if a note is deleted while another is being
 * saved, the later write would undo the earlier one.
 */
async function withNotes<T>(
  task: (notes: BushNote[], owner: string) => Promise<T>,
  read = readToChange,
): Promise<T> {
  const owner = presentOwner();
  if (!owner) throw new Error('Journal owner unavailable');
  return exclusively(KEY_START, async () => {
    await takeOverOlderList(owner, read);
    const notes = await read(KEY_START + owner);
    requireOwner(owner);
    return task(notes, owner);
  });
}

/** Gives the older list to the first member who reads notes on this phone. It is removed once they have it. */
async function takeOverOlderList(owner: string, read: typeof readList): Promise<void> {
  const heir = await storage.get(OLDER_OWNER_KEY);
  if (heir && heir !== owner) return;
  if ((await storage.get(OLDER_KEY)) === null) return;
  const older = await read(OLDER_KEY);
  if (!heir) await storage.set(OLDER_OWNER_KEY, owner);

  const own = await read(KEY_START + owner);
  const ownIds = new Set(own.map(({ id }) => id));
  await store(owner, [...own, ...older.filter(({ id }) => !ownIds.has(id))]);
  await storage.remove(OLDER_KEY);
}

async function store(owner: string, notes: readonly BushNote[]): Promise<void> {
  requireOwner(owner);
  const text = JSON.stringify(notes);
  await storage.set(KEY_START + owner, text);
  const stored = await storage.get(KEY_START + owner);
  if (presentOwner() !== owner || stored !== text) throw new Error('Journal write was not confirmed');
}

const readList = (key: string) => readKeptList<BushNote>(key);

/** Sets a damaged list aside and begins a new one. Otherwise no note could be saved any more. */
const readToChange = (key: string): Promise<BushNote[]> =>
  readList(key).catch(async (failure) => {
    if (!(failure instanceof SyntaxError)) throw failure;
    await storage.set(`DAMAGED_${key}`, (await storage.get(key))!);
    return [];
  });

function presentOwner(): string | null {
  const userId = getCachedUserId();
  const businessId = getCachedBusinessId();
  return userId && businessId ? `${userId}:${businessId}` : null;
}

function requireOwner(owner: string): void {
  if (presentOwner() !== owner) throw new Error('Journal account changed');
}
