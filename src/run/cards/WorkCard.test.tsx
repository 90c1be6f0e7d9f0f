import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Colors } from '@/app/ui/theme';
import { setCachedCountry, setCachedHasOperators, setCachedTzid } from '@/core/identity';
import { pressAction } from '../../../tests/support/taps.ts';
import { WorkCard } from './WorkCard';
import { cardColors } from './workCardColors';
import { fromHomeJob, fromInvoiceRow, fromQuote, type WorkRunJob } from './workItem';

afterEach(cleanup);
beforeEach(() => {
  setCachedCountry('US');
  setCachedTzid('America/Chicago');
  setCachedHasOperators(true);
});

const job = (fields: Partial<WorkRunJob> = {}): WorkRunJob => ({
  id: 'j',
  clientName: 'Ada Fern',
  address: '1 Elm St',
  service_type: 'Mowing',
  price: 60,
  duration_minutes: 45,
  ...fields,
});
const buttons = () => screen.getAllByRole('button').flatMap((button) => button.dataset.testid ?? []);

test.each([
  ['compact', ['work-card-done-compact', 'work-card-invoice-compact']],
  ['full', ['work-card-primary-full']],
  ['line', ['work-card-primary-line']],
] as const)('given both actions, the %s card has %j; given none, no button', (size, expected) => {
  const model = fromHomeJob(job());
  const { rerender } = render(
    <WorkCard model={model} size={size} onPrimary={() => {}} onSecondary={() => {}} />,
  );
  expect(buttons()).toEqual(expected);
  rerender(<WorkCard model={model} size={size} />);
  expect(buttons()).toEqual([]);
});

test.each([
  ['2025-04-09', Colors.warningText],
  ['2025-04-10', Colors.danger],
])('on %s a quote that is valid until the 9th has a badge in %s', (today, badge) => {
  const { status } = fromQuote({ id: 'q', status: 'sent', valid_until: '2025-04-09' }, false, false, today);
  expect(cardColors(status, Colors)).toMatchObject({ stripe: Colors.warningText, badge });
});

test('each tap reaches its own handler and no other', () => {
  const taps: string[] = [];
  const names = ['onPress', 'onPrimary', 'onSecondary', 'onClientPress', 'onAddressPress', 'onTimePress'];
  const handlers = Object.fromEntries(names.map((name) => [name, () => taps.push(name)]));
  render(<WorkCard model={fromHomeJob(job({ email_status: 'complained' }))} size="compact" {...handlers} />);
  for (const text of [
    'Mowing',
    /^done$/i,
    /^invoice$/i,
    'Ada Fern',
    '1 Elm St',
    'Job times',
    /failed|deliver/i,
  ]) {
    fireEvent.click(screen.getByText(text));
  }
  expect(taps).toEqual([...names, 'onPress']);
});

test('the places on the card that can be tapped are among the actions of its button', async () => {
  const onClientPress = vi.fn();
  const onAddressPress = vi.fn();
  render(<WorkCard model={fromHomeJob(job())} size="line" {...{ onClientPress, onAddressPress }} />);
  pressAction(/^Ada Fern/, 'View Client');
  await waitFor(() => expect(onClientPress).toHaveBeenCalledOnce());
  pressAction(/^Ada Fern/, 'Navigate');
  await waitFor(() => expect(onAddressPress).toHaveBeenCalledOnce());
});

test("a line's button has its text only when asked", () => {
  const props = { model: fromHomeJob(job()), size: 'line', onPrimary: vi.fn() } as const;
  const { rerender } = render(<WorkCard {...props} />);
  expect(screen.getByRole('button', { name: 'Done' }).textContent).not.toContain('Done');
  rerender(<WorkCard {...props} showLineActionLabel />);
  expect(screen.getByRole('button', { name: 'Done' }).textContent).toContain('Done');
});

test.each([
  ['compact', 3, true],
  ['full', 5, false],
] as const)('of five marks the %s card shows %i', (size, count, hasMore) => {
  const marked = job({ has_authority: true, fixed_start_time: '07:00', notes: 'Dog', helper_name: 'Tom' });
  render(<WorkCard model={fromHomeJob(marked)} size={size} />);
  expect(screen.getAllByRole('img')).toHaveLength(count);
  expect(!!screen.queryByText('+')).toBe(hasMore);
});

test.each([
  ['pending', 'Ada Fern, Mowing, Pending'],
  ['completed', 'Ada Fern, Mowing'],
] as const)('crew are told nothing of the money of a %s job', (status, name) => {
  render(<WorkCard model={fromHomeJob(job({ status }), true)} size="full" />);
  expect(screen.getByRole('button', { name }).textContent).not.toMatch(/\$|invoice/i);
});

test.each([
  ['sent', 1],
  ['paid', 0],
] as const)('an invoice that has reached nobody and is %s says so %i times', (status, times) => {
  const invoice = { status, sent_via: 'none' };
  const payment_status = status === 'paid' ? status : 'invoiced';
  const row = job({ status: 'completed', payment_status, invoice });
  render(<WorkCard model={fromInvoiceRow(row)} size="compact" />);
  expect(screen.queryAllByText('Not sent')).toHaveLength(times);
});

test("an invoice tells when it was sent and how often the client was reminded, by the business's clock", () => {
  const invoice = { last_sent_at: '2025-03-04T02:05:00Z', last_reminded_at: '2025-03-14T02:00:00Z' };
  const card = (reminders_sent_count: number) => (
    <WorkCard model={fromInvoiceRow(job({ invoice: { ...invoice, reminders_sent_count } }))} size="full" />
  );
  const { rerender } = render(card(1));
  screen.getByText('Emailed 3/3/25, 8:05 PM');
  screen.getByText(/Mar 13, 2025$/);
  rerender(card(3));
  screen.getByText(/Mar 13, 2025 ×3$/);
});

test("on its client's page a quote goes by its service, and its date fills in for the address", () => {
  const quote = { id: 'q', client_name: 'Ada', created_at: '2025-03-04', items: [{ description: 'Hedge' }] };
  render(<WorkCard model={fromQuote(quote)} size="line" hideClient onClientPress={() => {}} />);
  expect(screen.getByRole('button').textContent).toBe('HedgeMar 4, 2025Pending');
  expect(screen.queryByRole('link')).toBeNull();
});
