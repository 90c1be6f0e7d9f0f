import { act, cleanup, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { people } from '../../../tests/support/people.ts';
import { aClient } from '../../../tests/support/records.ts';
import { openRoutes, Stack } from '../../../tests/support/routes.tsx';
import '../../../tests/support/screens.ts';
import { findAndPress } from '../../../tests/support/taps.ts';
import { setCachedCountry, setCachedRole } from '@/core/identity';
import { ClientRepliesScreen } from './ClientRepliesScreen';

const backend = freshBackend();
freshPhone(backend);

const READ = { method: 'GET', path: '/rest/v1/sms_messages' };
const FAILED = "Couldn't load replies. Pull down to try again.";

beforeEach(() => {
  setCachedRole('admin');
  setCachedCountry('AU');
});
afterEach(cleanup);

function open() {
  return openRoutes(
    <>
      <Stack.Screen name="ClientReplies" component={ClientRepliesScreen} />
      <Stack.Screen name="ClientDetails">{() => null}</Stack.Screen>
    </>,
  );
}

test('a reply leads to its conversation, and a list that can’t be read again stays', async () => {
  // The screen replaces only a missing name, so a blank one must already have become null when it
  // gets there. The button below therefore starts with "A client".
  const client = aClient({ name: ' ' });
  await backend.insert('clients', [client]);
  const reply = { user_id: people.owner.id, client_id: client.id, direction: 'in', kind: 'reply' } as const;
  await backend.insert('sms_messages', [{ ...reply, status: 'received', body: 'Gate is open' }]);

  const navigation = open();
  await findAndPress(/^A client.*Gate is open$/);
  expect(navigation.getCurrentRoute()).toMatchObject({
    name: 'ClientDetails',
    params: { clientId: client.id, tab: 'messages' },
  });

  // Set before going back, because the return starts the new read. The failure must appear above
  // the old replies, not replace them.
  const fault = backend.faults.next(READ, { status: 500 }, { times: Infinity });
  act(() => navigation.goBack());
  await screen.findByText(FAILED);
  screen.getByText('Gate is open');

  fault.release();
  await backend.regions.AU.db.query('update sms_messages set read_at = now()');
  // Leaves and returns once more to start a read that succeeds, which must also clear the failure.
  act(() => navigation.navigate('ClientDetails', { clientId: client.id }));
  act(() => navigation.goBack());
  await screen.findByText('No new replies');
  expect(screen.queryByText(FAILED)).toBeNull();
});

test('where no texts are sent, none are asked for', async () => {
  setCachedCountry('GB');
  open();
  await screen.findByText('No new replies');
  // Checked after the empty list has appeared, when a request would already have been made.
  expect(backend.faults.requests(READ)).toEqual([]);
});
