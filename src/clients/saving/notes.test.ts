import { expect, test } from 'vitest';
import { getQueue } from '@/core/offline/queue';
import { freshBackend } from '../../../tests/support/backend.ts';
import { offlinePhone } from '../../../tests/support/offlinePhone.ts';
import { saveClientNotes } from './notes';

const backend = freshBackend();
const phone = offlinePhone(backend);

// Browsers have words of their own for a network that is missing.
test.each(['Failed to fetch', 'Load failed', 'NetworkError when attempting to fetch resource.'])(
  'a note waits on the phone: %s',
  async (message) => {
    const clientId = (await phone.job()).client_id!;
    const { fetch } = globalThis;
    globalThis.fetch = () => Promise.reject(new TypeError(message));
    try {
      expect(await saveClientNotes(clientId, 'Gate 4411')).toBe('queued');
    } finally {
      globalThis.fetch = fetch;
    }
    expect(await getQueue()).toMatchObject([{ entityId: clientId, payload: { notes: 'Gate 4411' } }]);
  },
);
