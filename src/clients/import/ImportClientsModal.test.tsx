import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { __registerToastHost } from '@/core/dialogs';
import { setCachedBusinessId } from '@/core/identity';
import { ensureModelConsent } from '@/core/modelConsent';
import { t } from '@/i18n/messages';
import { aGroup, matching } from '../../../tests/support/importGroups.ts';
import { button, isOff, press } from '../../../tests/support/taps.ts';
import { callImport, ImportCallError, type ImportReply } from './callImport';
import { ImportClientsModal } from './ImportClientsModal';
import type { ImportGroup, ImportRequest } from '../../../supabase/functions/import-clients/wire';

vi.mock('./callImport', async (original) => ({ ...(await original()), callImport: vi.fn() }));
vi.mock('@/core/modelConsent', () => ({ ensureModelConsent: vi.fn(async () => true) }));

const onClose = vi.fn();
const onImported = vi.fn();
const told = vi.fn();
/** Each call waits until the test answers it. */
let calls: (PromiseWithResolvers<ImportReply> & { request: ImportRequest })[];

beforeEach(() => {
  vi.clearAllMocks();
  calls = [];
  vi.mocked(callImport).mockImplementation((request) => {
    const call = { ...Promise.withResolvers<ImportReply>(), request };
    calls.push(call);
    return call.promise;
  });
  __registerToastHost(({ message }) => told(message));
  setCachedBusinessId('sam');
  render(<ImportClientsModal visible onClose={onClose} onImported={onImported} />);
});

const asked = () => calls.at(-1)!.request;
const answer = (reply: ImportReply, call = calls.at(-1)!) => act(async () => call.resolve(reply));
const fail = (error: unknown) => act(async () => calls.at(-1)!.reject(error));
const refusal = (body: ImportReply) => new ImportCallError(body, 409);
const timeUp = new DOMException('The operation was aborted', 'AbortError');

const row = (name: string) => within(screen.getByRole('group', { name }));
const banner = () => screen.queryByRole('alert')?.getAttribute('aria-label');

const elsie = aGroup('Elsie', { weekday: 2 });
const vic = aGroup('Vic', matching('vic'));

const pressRead = () => act(async () => press('Read 1 source →'));

async function startReading(value = 'Elsie, 3 Oak Rd') {
  fireEvent.change(screen.getByRole('textbox'), { target: { value } });
  await act(async () => press('Add to import'));
  await pressRead();
}

async function read(groups: ImportGroup[], revision: string | null = 'r1') {
  await startReading();
  await answer({ session_id: 's1', preview: { groups, revision } });
}

async function review(...groups: ImportGroup[]) {
  await read(groups);
  await answer({ groups, revision: 'r2', match: 'model' });
}

async function finish(counts: ImportReply = { imported: 1 }) {
  await review(elsie);
  press('Import 1 client');
  await answer(counts);
  onImported.mockClear();
}

test('the field cuts off no list that an import takes', () => {
  expect(screen.getByRole<HTMLTextAreaElement>('textbox').maxLength).toBeGreaterThan(1_500_000);
});

test.each([
  ['Customer Name\tPhone 1\nElsie\t0412 555 301', false],
  ['Clients for Monday\nElsie, 3 Oak Rd', true],
  ['Elsie, 3 Oak Street, mobile 0412 555 301', true],
])(
  'the member is asked about the AI only where titles don’t tell what stands where: %j',
  async (list, isAsked) => {
    await startReading(list);
    expect(callImport).toHaveBeenCalledOnce();
    expect(vi.mocked(ensureModelConsent).mock.calls.length).toBe(isAsked ? 1 : 0);
  },
);

test('sources that gave no client are named above the list', async () => {
  await startReading();
  const preview = { groups: [elsie], revision: 'r1' };
  await answer({ session_id: 's1', preview, empty_sources: ['Photo 1', 'Photo 3'] });
  await answer({ ...preview, match: 'model' });
  expect(banner()).toContain('No clients were found in Photo 1 · Photo 3.');
  expect(isOff('Import 1 client')).toBe(false);
});

test('from pasted text to imported clients, with a decision for every group', async () => {
  await read([elsie]);
  expect(calls[0]!.request).toEqual({
    action: 'extract',
    target_user_id: 'sam',
    sources: [{ format: 'text', data: 'Elsie, 3 Oak Rd', label: 'Pasted text (1 line)' }],
  });
  expect([isOff('Checking for duplicates…'), isOff('Skip', row('Elsie'))]).toEqual([true, true]);

  const young = aGroup('Young', { ...matching('zed'), kind: 'maybe' });
  const moss = aGroup('Moss', { check_merge: true, record_ids: ['1', '2', '3'] });
  await answer({ groups: [elsie, vic, young, moss], revision: 'r2', match: 'model' });
  expect(screen.queryByText(/Duplicate check limited/)).toBeNull();
  press('Add each separately', row('Moss'));
  press(/^Elsie/);
  press('Tue');
  press('6 Months');
  press('Maybe 1');
  expect(screen.queryByText('Elsie')).toBeNull();
  expect(isOff('Choose for 1 row first')).toBe(true);
  press('Skip');
  press('Import 5 clients');
  expect(asked()).toStrictEqual({
    action: 'confirm',
    session_id: 's1',
    revision: 'r2',
    decisions: [
      { group_id: 'Elsie', action: 'add', weekday: null, frequency_days: 182 },
      { group_id: 'Vic', action: 'update' },
      { group_id: 'Young', action: 'skip' },
      { group_id: 'Moss', action: 'split' },
    ],
  });

  screen.getByText('Importing 5 clients…');
  fireEvent.keyUp(document, { key: 'Escape' });
  expect(onClose).not.toHaveBeenCalled();
  await answer({ imported: 4, updated: 1, skipped: 1 });
  for (const text of ['4 clients imported', '1 updated', '1 skipped']) screen.getByText(text);
  expect(onImported).toHaveBeenCalledOnce();

  fireEvent.keyUp(document, { key: 'Escape' });
  expect(onClose).toHaveBeenCalledOnce();
  expect(isOff('Read it →')).toBe(true);
});

test('a list that was typed, but not added, is read too', async () => {
  fireEvent.change(screen.getByRole('textbox'), { target: { value: 'Elsie, 3 Oak Rd' } });
  await pressRead();
  expect(asked()).toMatchObject({ action: 'extract', sources: [{ data: 'Elsie, 3 Oak Rd' }] });
});

test.each([
  [
    'nothing found',
    () => answer({ session_id: 's1', preview: { groups: [] } }),
    'clients.importNoClientsRead',
  ],
  ['time is up', () => fail(timeUp), 'clients.importExtractFailedTimeout'],
  ['the same on a phone', () => fail(new Error('Fetch was Canceled')), 'clients.importExtractFailedTimeout'],
  ['no network', () => fail(new TypeError('Failed to fetch')), 'common.dbErrNoConnection'],
] as const)('a read that fails keeps its sources: %s', async (_case, end, key) => {
  await startReading();
  await end();
  expect(banner()).toBe(t(key));
  expect(isOff('Read 1 source →')).toBe(false);
});

test.each([
  ['r1', false],
  [null, true],
])('after a failed check for duplicates with revision %s, importing is off: %s', async (revision, off) => {
  await read([elsie], revision);
  await fail(timeUp);
  screen.getByText('Duplicate check limited. Review the list before importing.');
  expect([banner(), isOff('Import 1 client')]).toEqual([undefined, off]);
});

test('a long list is checked in parts, and goes on after a gap in the signal', async () => {
  await startReading();
  await answer({ session_id: 's1', preview: { groups: [elsie], revision: 'r1' }, addresses_left: 1000 });
  for (const left of [1000, 500]) {
    screen.getByText(`Finding addresses on the map: ${left} to go…`);
    vi.useFakeTimers();
    const { length } = calls;
    await fail(new TypeError('Failed to fetch'));
    expect(calls).toHaveLength(length);
    await act(() => vi.advanceTimersByTimeAsync(10_000));
    vi.useRealTimers();
    await answer(left > 500 ? { addresses_left: 500 } : { groups: [vic], revision: 'r2', match: 'model' });
  }
  expect(calls.slice(1).map(({ request }) => request)).toEqual(
    Array.from({ length: 4 }, () => ({ action: 'match', session_id: 's1', in_parts: true })),
  );
  press('Import 1 client');
  expect(asked()).toMatchObject({ revision: 'r2', decisions: [{ group_id: 'Vic' }] });
});

test('answers that come after Back or after closing change nothing', async () => {
  await read([elsie]);
  const firstCheck = calls.at(-1);
  press('Back');
  await pressRead();
  await answer({ session_id: 's2', preview: { groups: [vic], revision: 'r9' } });
  await answer({ groups: [elsie], revision: 'r2', match: 'model' }, firstCheck);
  expect(screen.queryByText('Elsie')).toBeNull();
  expect(isOff('Checking for duplicates…')).toBe(true);

  press('Back');
  await pressRead();
  press('Close');
  await answer({ session_id: 's3', preview: { groups: [vic], revision: 'r1' } });
  button('Read it →');
  expect(asked().action).toBe('extract');
});

test.each([
  [timeUp, 'importInterruptedTimeout'],
  [new TypeError('Load failed'), 'importInterruptedTimeout'],
  [refusal({ error: 'Broken' }), 'importInterruptedGeneric'],
  [refusal({ code: 'import_groups_changed' }), 'importInterruptedGeneric'],
  [refusal({ code: 'import_confirmed_different_selection' }), 'importAlreadyDone'],
] as const)('a confirm that fails with %s reloads the list and can be repeated', async (error, key) => {
  await review(elsie, vic);
  press('Skip', row('Vic'));
  press('Import 1 client');
  const first = asked();
  await fail(error);
  expect(banner()).toBe(t(`clients.${key}`));
  expect(onImported).toHaveBeenCalledOnce();
  press('Import 1 client');
  expect(calls.slice(2).map(({ request }) => request)).toEqual([first, first]);
});

test('a client who is gone can’t be updated, also after the groups have changed', async () => {
  await review(elsie, vic);
  press('Update', row('Vic'));
  press('Import 2 clients');
  await fail(refusal({ code: 'import_update_target_gone', client_id: 'vic' }));
  expect(banner()).toBe(t('clients.importTargetGone'));
  expect(isOff('Choose for 1 row first')).toBe(true);

  press('Skip', row('Vic'));
  press('Import 1 client');
  await fail(refusal({ code: 'import_groups_changed', groups: [vic], revision: 'r3', match: 'rules' }));
  expect(banner()).toBe(t('clients.importListChanged'));
  screen.getByText(/Duplicate check limited/);
  expect(isOff('Choose for 1 row first')).toBe(true);
  expect(onImported).not.toHaveBeenCalled();

  press('Add', row('Vic'));
  press('Import 1 client');
  expect(asked()).toMatchObject({ revision: 'r3', decisions: [{ group_id: 'Vic', action: 'add' }] });
});

test('an undo can be tried until nothing is left', async () => {
  await finish({ updated: 2 });
  screen.getByText('2 clients updated');
  press('Undo this import');
  expect(isOff('Undo this import')).toBe(true);
  await fail(new TypeError('Failed to fetch'));
  expect(banner()).toBe(t('common.dbErrNoConnection'));

  press('Undo this import');
  await answer({ hard_deleted: 3, warnings: ['Changed since'] });
  screen.getByText('Not everything could be undone.');
  expect(banner()).toMatch(/^Removed 3 and archived 0, but/);
  expect(onImported).toHaveBeenCalledOnce();
  expect(onClose).not.toHaveBeenCalled();

  press('Undo this import');
  await answer({ reverted: 2, warnings: [] });
  expect(told.mock.calls).toEqual([['Import undone. New clients removed, updated clients put back.']]);
  expect(onClose).toHaveBeenCalledOnce();
});

test('an undo that ends after Done still reloads the list, and leaves the next import alone', async () => {
  await finish();
  press('Undo this import');
  const undo = calls.at(-1);
  press('Done');
  await startReading();
  await answer({ hard_deleted: 1, warnings: [] }, undo);
  expect(onImported).toHaveBeenCalledOnce();
  expect(onClose).toHaveBeenCalledOnce();
  screen.getByText(t('clients.importProcessingMsg'));
});
