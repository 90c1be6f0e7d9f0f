import { fireEvent, render, screen, waitFor } from '@testing-library/react';
import { beforeEach, expect, test, vi } from 'vitest';
import { __registerToastHost } from '@/core/dialogs';
import { setCachedUserId } from '@/core/identity';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { people } from '../../../tests/support/people';
import { FeedbackModal } from './FeedbackModal';

const backend = freshBackend();
const ticket = { path: '/rest/v1/support_tickets' };
const notice = { path: '/functions/v1/slack-notify' };
const refused = { status: 500, body: { message: 'Out of order' } };

const close = vi.fn();
const toast = vi.fn();
const field = () => screen.getByRole<HTMLInputElement>('textbox');

beforeEach(async () => {
  vi.clearAllMocks();
  __registerToastHost(toast);
  await signInApp(backend, 'crew');
  setCachedUserId(people.crew.id);
});

function send(text: string) {
  const form = render(<FeedbackModal visible type="bug" onClose={close} />);
  fireEvent.change(field(), { target: { value: text } });
  fireEvent.click(screen.getByRole('button', { name: 'SEND' }));
  return form;
}

test('a report becomes a ticket, and the team reads it in its chat', async () => {
  send('  The <map> is empty ');
  await waitFor(() => expect(toast).toHaveBeenCalledOnce());
  expect(toast.mock.calls[0]![0]).toMatchObject({ message: 'Thanks for the feedback.' });
  expect(close).toHaveBeenCalledOnce();
  const { rows } = await backend.regions.AU.db.query('select * from support_tickets');
  expect(rows).toMatchObject([
    { user_id: people.crew.id, type: 'bug', message: 'The <map> is empty', platform: 'android' },
  ]);
  expect(backend.regions.AU.outbox.list()[0]!.body).toMatch(
    'error: *Report a Bug:*\nThe &lt;map&gt; is empty',
  );
});

test.each(['Thanks for the feedback.', 'Could not send feedback. Please check your connection.'])(
  'who closes the form while it sends is told "%s", and the next form stays open',
  async (told) => {
    vi.spyOn(console, 'warn').mockReturnValue();
    backend.faults.reset();
    backend.faults.next(ticket, refused);
    const slow = backend.faults.next(notice, 'stall');
    const { rerender } = send('The map is empty');
    await waitFor(() => expect(backend.faults.requests(notice)).toHaveLength(1));
    rerender(<FeedbackModal visible={false} type="bug" onClose={close} />);
    await waitFor(() => expect(screen.queryByRole('textbox')).toBeNull());
    rerender(<FeedbackModal visible type="feature" onClose={close} />);
    if (told.startsWith('Thanks')) slow.release();
    else backend.faults.reset(); // cuts the connection
    await waitFor(() => expect(toast).toHaveBeenCalledOnce());
    expect(toast.mock.calls[0]![0]).toMatchObject({ message: told });
    expect(close).not.toHaveBeenCalled();
  },
);

test('when both the ticket and the notice are refused the text stays, and one of them is enough', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  backend.faults.next(ticket, refused, { times: 2 });
  backend.faults.next(notice, refused);
  send('Again');
  await screen.findByText('Could not send feedback. Please check your connection.');
  expect(close).not.toHaveBeenCalled();
  expect(field().value).toBe('Again');

  fireEvent.click(screen.getByRole('button', { name: 'SEND' }));
  await waitFor(() => expect(close).toHaveBeenCalledOnce());
});
