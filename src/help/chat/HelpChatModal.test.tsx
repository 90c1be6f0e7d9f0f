import 'fake-indexeddb/auto';
import { act, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { expect, test } from 'vitest';
import { openSupportThreadFromNotification } from '@/app/navigation/ref';
import { setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { people } from '../../../tests/support/people';
import '../../../tests/support/screens';
import { press } from '../../../tests/support/taps';
import { HelpProvider } from '../HelpProvider';
import { HelpChatModal } from './HelpChatModal';

const backend = freshBackend();

test('a message to support stays in its field until the member’s business is known', async () => {
  await signInApp(backend, 'crew');
  setCachedUserId(people.crew.id);
  setCachedBusinessId(null);
  render(
    <HelpProvider>
      <HelpChatModal />
    </HelpProvider>,
  );
  act(openSupportThreadFromNotification);
  await screen.findByText("Couldn't load your messages.");
  const field = () => screen.getByRole<HTMLInputElement>('textbox');
  fireEvent.change(field(), { target: { value: 'The gate is stuck' } });
  press('Send');
  expect(field().value).toBe('The gate is stuck');

  setCachedBusinessId(people.owner.id);
  press('Retry');
  await waitFor(() => expect(screen.queryByText("Couldn't load your messages.")).toBeNull());
  press('Send');
  await waitFor(async () => {
    const { rows } = await backend.regions.AU.db.query('select body from support_messages');
    expect(rows).toEqual([{ body: 'The gate is stuck' }]);
  });
  expect(field().value).toBe('');
});
