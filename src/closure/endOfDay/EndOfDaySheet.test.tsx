import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, beforeAll, expect, test, vi } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { aHomeJob } from '../../../tests/support/homeJobs.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { aBookingMail, aClient, aJob, anInvoice } from '../../../tests/support/records.ts';
import { getBusinessDateOffset, getBusinessToday } from '@/core/businessDay';
import { __registerDialogHost } from '@/core/dialogs';
import { clearAllAuthCaches, setCachedMemberPermissions, setCachedRole } from '@/core/identity';
import { tellReplayed } from '@/core/offline/replay';
import { t } from '@/i18n/messages';
import { EndOfDaySheet } from './EndOfDaySheet';
import { ScoreCard } from './ScoreCard';

const backend = freshBackend();
const phone = freshPhone(backend);
afterEach(() => {
  cleanup();
  clearAllAuthCaches();
});

beforeAll(async () => {
  const ada = aClient({ email: 'ada@clients.example' });
  const done = { client_id: ada.id, status: 'completed' } as const;
  await backend.insert('clients', [ada]);
  const next = { client_id: ada.id, scheduled_date: '2025-01-08' };
  const [texted, mailed] = [aJob(next), aJob(next)];
  await backend.insert('jobs', [
    texted,
    aJob({ ...done, price: 120.4 }),
    aJob({ ...done, price: 80.3, scheduled_date: '2025-01-03' }),
    mailed,
  ]);
  await backend.insert('email_queue', [aBookingMail(mailed)]);
  await backend.insert('sms_messages', [
    {
      user_id: texted.user_id,
      client_id: ada.id,
      job_id: texted.id,
      direction: 'out',
      kind: 'reminder',
      body: '',
      status: 'delivered',
      visit_date: next.scheduled_date,
      sent_at: '2025-01-06T00:00:00Z',
    },
  ]);
  await backend.insert('invoices', [anInvoice({ client_id: ada.id, due_date: '2025-01-05' })]);
});

function show(props: Partial<Parameters<typeof EndOfDaySheet>[0]> = {}) {
  const actions = { onClose: vi.fn(), onOpenNotify: vi.fn(), onRefresh: vi.fn(), onOpenBulkReview: vi.fn() };
  const navigate = vi.fn();
  render(
    <EndOfDaySheet
      visible
      viewingDate="2025-01-06"
      todayData={{ earned: 120.4, completedCount: 1, totalCount: 1 }}
      pastPendingJobs={[aHomeJob({ price: 77, scheduled_date: '2025-01-02' })]}
      navigation={{ navigate }}
      {...actions}
      {...props}
    />,
  );
  return { ...actions, navigate };
}

test('each row closes the sheet and leads on; a run whose clients have all confirmed does not', async () => {
  const { onClose, onOpenBulkReview, onOpenNotify, navigate } = show();
  await screen.findByText('2 jobs to invoice · $201');
  await screen.findByText('1 of these is from an earlier day');
  fireEvent.click(screen.getByTestId('eod-row-unbilled'));
  expect([onClose.mock.calls.length, onOpenBulkReview.mock.calls.length]).toEqual([1, 1]);
  fireEvent.click(screen.getByTestId('eod-row-overdue'));
  expect(navigate).toHaveBeenCalledWith('JobHistory', { statusFilter: 'invoiced' });

  await screen.findByText('All Confirmed');
  fireEvent.click(screen.getByText('Wednesday · 2 jobs'));
  expect(onOpenNotify).not.toHaveBeenCalled();
});

test('who may not see the finances finds counts, but no money', async () => {
  setCachedRole('office');
  setCachedMemberPermissions({ canSeePay: false, canSeeFinances: false });
  show();
  await screen.findByText('2 jobs to invoice');
  fireEvent.click(screen.getByTestId('eod-row-pending'));
  await screen.findByText('Mark done');
  expect(document.body.textContent).toContain('1 overdue invoices');
  expect(document.body.textContent).not.toMatch(/EARNED|\$/);
});

test('a late visit that is marked done is then to invoice: the day is not square', async () => {
  __registerDialogHost(async () => true);
  const { id, price, scheduled_date } = await phone.job({ scheduled_date: '2024-06-01', price: 390 });
  show({ viewingDate: '2024-06-03', pastPendingJobs: [aHomeJob({ id, price, scheduled_date })] });
  fireEvent.click(await screen.findByTestId('eod-row-pending'));
  const read = { path: '/rest/v1/rpc/jobs_to_invoice' };
  const before = backend.faults.requests(read).length;
  const slow = backend.faults.next(read, 'stall');
  fireEvent.click(await screen.findByText('Mark done'));
  await vi.waitFor(() => expect(backend.faults.requests(read).length).toBeGreaterThan(before), 5000);
  expect(screen.queryByTestId('eod-row-pending')).toBeNull();
  expect(screen.queryByText(/You're square/)).toBeNull();
  slow.release();
  await screen.findByText('1 job to invoice · $390');
});

test('a "Done" that waited for a signal is to invoice once it was sent: the day is not square', async () => {
  show({ viewingDate: '2024-05-06', pastPendingJobs: [] });
  await screen.findByText(/You're square/);
  await phone.job({ status: 'completed', scheduled_date: '2024-05-06', price: 300 });
  act(tellReplayed);
  await screen.findByText('1 job to invoice · $300');
  expect(screen.queryByText(/You're square/)).toBeNull();
});

test('a "Done" that is sent while the day still loads: nothing is called empty before it was read', async () => {
  const read = { path: '/rest/v1/rpc/jobs_to_invoice' };
  const before = backend.faults.requests(read).length;
  const slow = backend.faults.next(read, 'stall');
  show();
  await vi.waitFor(() => expect(backend.faults.requests(read).length).toBeGreaterThan(before));
  act(tellReplayed);
  expect(screen.queryByText(t('dayClosure.noUpcomingJobs'))).toBeNull();
  slow.release();
  await screen.findByText('2 jobs to invoice · $201');
});

test.each([0, -1])(
  'what was done ahead is to invoice that day (%i), and from no earlier one',
  async (offset) => {
    const viewingDate = getBusinessDateOffset(getBusinessToday(), offset);
    await phone.job({
      status: 'completed',
      scheduled_date: getBusinessDateOffset(viewingDate, 1),
      completed_at: `${viewingDate}T12:00Z`,
      price: 45,
    });
    show({ viewingDate, pastPendingJobs: [] });
    await screen.findByText('1 job to invoice · $45');
    expect(screen.queryByText(/earlier day/)).toBeNull();
  },
);

test.each([
  [{ actualMin: 95, estimatedMin: 80 }, 'Time on site: 1h 35m  ·  15m over'],
  [{ actualMin: 45, estimatedMin: 60 }, 'Time on site: 45m  ·  15m under'],
  [{ actualMin: 120, estimatedMin: 120 }, 'Time on site: 2h 0m'],
  [{ actualMin: 45, estimatedMin: 0 }, 'Time on site: 45m'],
  [{ actualMin: 0, estimatedMin: 60, tracked: 0 }, ''],
])('%o', (times, text) => {
  render(<ScoreCard completedCount={1} totalCount={1} timeStats={{ tracked: 1, total: 1, ...times }} />);
  expect(document.body.textContent).toBe(`COMPLETED1/1${text}`);
});
