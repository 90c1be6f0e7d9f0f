import 'fake-indexeddb/auto';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { storage } from '@/platform/storage';
import { deleteNote, getNotes, saveNote } from './journal';

const SAMS_KEY = 'BUSH_JOURNAL_V4:sam:mowing';
const names = async () => (await getNotes()).map(({ name }) => name);
const listOf = (...notes: [id: string, name: string][]) =>
  JSON.stringify(notes.map(([id, name]) => ({ id, name, status: 'note' })));

beforeEach(async () => {
  await storage.remove(...(await storage.keys()));
  setCachedUserId('sam');
  setCachedBusinessId('mowing');
});
afterEach(() => void vi.restoreAllMocks());

/** The phone's storage reports that it has written the notes, but hasn't. */
function loseWrites() {
  const { set } = storage;
  return vi.spyOn(storage, 'set').mockImplementation(async (key, text) => {
    if (key !== SAMS_KEY) await set(key, text);
  });
}

test('notes are kept as typed, newest first, for each member of each business', async () => {
  const zed = await saveNote(' Zed ', '12 Hill Rd', 'Hedge', {
    service_type: 'Hedging',
    status: 'converted',
  });
  await saveNote('Yan', '', '');
  expect(zed).toMatchObject({ service_type: 'Hedging', status: 'note' });
  expect(await deleteNote('unknown')).toMatchObject([{ name: 'Yan' }, { name: ' Zed ' }]);

  setCachedBusinessId('pools');
  expect(await names()).toEqual([]);
  setCachedBusinessId(null);
  await expect(getNotes()).rejects.toThrow('Journal owner unavailable');
});

test('a note that is saved while another is removed stays, and the other goes', async () => {
  const booked = await saveNote('Booked', '', '');
  await Promise.all([deleteNote(booked.id), saveNote('New', '', ''), saveNote('Newer', '', '')]);
  expect(await names()).toEqual(['Newer', 'New']);
});

test('a write that did not last is no success', async () => {
  loseWrites();
  await expect(saveNote('Zed', '', '')).rejects.toThrow('Journal write was not confirmed');
});

test('nothing is written once somebody else has signed in', async () => {
  const saving = saveNote('Zed', '', '');
  setCachedUserId('ana');
  await expect(saving).rejects.toThrow('Journal account changed');
  expect((await storage.keys()).filter((key) => key.startsWith('BUSH'))).toEqual([]);
});

test.each([SAMS_KEY, 'BUSH_JOURNAL_V3'])(
  'a damaged list fails until a new note puts it aside: %s',
  async (key) => {
    await storage.set(key, '[{"id":');
    await expect(getNotes()).rejects.toThrow(SyntaxError);
    await saveNote('Zed', '', '');
    expect(await names()).toEqual(['Zed']);
    expect(await storage.get(`DAMAGED_${key}`)).toBe('[{"id":');
  },
);

test('the older list goes to its first reader alone, also when that takes a second try', async () => {
  await storage.set(SAMS_KEY, listOf(['1', 'Own']));
  await storage.set('BUSH_JOURNAL_V3', listOf(['2', 'Older'], ['1', 'Own, as it was']));
  const losing = loseWrites();
  await expect(getNotes()).rejects.toThrow('Journal write was not confirmed');
  losing.mockRestore();

  setCachedUserId('ana');
  expect(await names()).toEqual([]);
  setCachedUserId('sam');
  expect(await names()).toEqual(['Own', 'Older']);
  await deleteNote('2');
  expect(await names()).toEqual(['Own']);
});
