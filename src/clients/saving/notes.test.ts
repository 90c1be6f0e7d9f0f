import { expect, test, vi } from 'vitest';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { getQueue } from '@/core/offline/queue';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { saveClientNotes } from './notes';

const backend = freshBackend();
const phone = freshPhone(backend);

// Each browser has its own message for a missing network.
test.each(['Failed to fetch', 'Load failed', 'NetworkError when attempting to fetch resource.'])(
  'a note waits on the phone: %s',
  async (message) => {
    const clientId = (await phone.job()).client_id!;
    const { fetch } = globalThis;
    globalThis.fetch = () => Promise.reject(new TypeError(message));
    try {
      expect(await saveClientNotes(clientId, 'Gate 4411')).toMatchObject({ isQueued: true });
    } finally {
      globalThis.fetch = fetch;
    }
    expect(await getQueue()).toMatchObject([{ entityId: clientId, payload: { notes: 'Gate 4411' } }]);
  },
);

test('what another phone has added to the notes stays, unless the user replaces it', async () => {
  const clientId = (await phone.job()).client_id!;
  const notes = async () => {
    const query = 'select notes from clients where id = $1';
    return (await backend.regions.AU.db.query(query, [clientId])).rows[0].notes;
  };
  const ask = vi.fn<DialogHost>();
  for (const choice of [null, 1, 0]) ask.mockResolvedValueOnce(choice);
  __registerDialogHost(ask);
  const saved = (text: string) => ({ notes: text, isQueued: false });
  expect(await saveClientNotes(clientId, 'Gate 4411', '')).toEqual(saved('Gate 4411'));
  expect(ask).not.toHaveBeenCalled();

  expect(await saveClientNotes(clientId, 'Dog', '')).toBeNull();
  expect(await saveClientNotes(clientId, 'Dog', '')).toEqual(saved('Gate 4411'));
  expect(await notes()).toBe('Gate 4411');
  expect(ask.mock.lastCall).toMatchObject([
    { items: [{ label: 'Save mine: Dog' }, { label: 'Keep what is saved: Gate 4411' }] },
  ]);
  expect(await saveClientNotes(clientId, 'Gate 4411, dog', '')).toEqual(saved('Gate 4411, dog'));
  expect(await notes()).toBe('Gate 4411, dog');
});
