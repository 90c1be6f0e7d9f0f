import { beforeEach, expect, test } from 'vitest';
import { getClient } from '@/core/backend/state';
import { signInApp } from '../../../tests/support/app.ts';
import { freshBackend } from '../../../tests/support/backend.ts';
import '../../../tests/support/screens.ts';
import { callImport } from './callImport';

const backend = freshBackend();
const service = { method: 'POST', path: '/functions/v1/import-clients' };
const undo = (limitMs = 30_000) => callImport({ action: 'undo', session_id: 'a' }, limitMs);

beforeEach(async () => {
  backend.faults.reset();
  await signInApp(backend, 'owner');
});

test.each([
  [
    409,
    { error: 'Too late', code: 'late', more: 1 },
    { message: 'Too late', code: 'late', body: { more: 1 } },
  ],
  [200, { reverted: 1 }, { message: 'Import service error (200)' }],
  [502, '<h1>Bad gateway</h1>', { message: 'Import service error (502)' }],
])('status %i with %j is a failure, and isn’t tried again', async (status, body, failure) => {
  backend.faults.next(service, { status, body });
  await expect(undo()).rejects.toMatchObject(failure);
  expect(backend.faults.requests(service)).toHaveLength(1);
});

test('gives up when the time is over', async () => {
  backend.faults.next(service, 'stall');
  await expect(undo(50)).rejects.toMatchObject({ name: 'AbortError' });
});

test('sends nothing for who is signed out', async () => {
  await getClient().auth.signOut({ scope: 'local' });
  await expect(undo()).rejects.toThrow('Signed out — reopen the app and try again.');
  expect(backend.faults.requests(service)).toEqual([]);
});
