import { act, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { LineItem } from '../../lines/lineItems';
import { StepLineItems, type VisitOffer } from './StepLineItems';

vi.mock('@/core/businessDay', async (original) => ({
  ...(await original()),
  resolveBusinessTz: () => 'America/Denver',
}));

const visit = { scheduled_date: '2025-04-10', service_type: 'Mowing', price: 70, status: 'pending' } as const;

const open = (visitMatch: Partial<VisitOffer>, lines: LineItem[] = []) =>
  act(async () => {
    const offer = { visit, selected: false, leavesVisits: false, onUse: vi.fn(), onDismiss: vi.fn() };
    render(
      <StepLineItems
        canProceed
        lines={lines}
        presets={[]}
        currencySymbol="$"
        visitMatch={{ ...offer, ...visitMatch }}
        setLines={vi.fn()}
        onNext={vi.fn()}
      />,
    );
  });

test('an offered visit keeps its own day west of Greenwich, and what isn’t chosen stays to be invoiced', async () => {
  await open({ leavesVisits: true });
  expect(screen.getByRole('button', { name: /Use it$/ }).textContent).toMatch(/Thu.* 10/);
  screen.getByText(/stay under “To Invoice”.* choose “Won't Invoice”/);
});

test.each<[string, number, Partial<VisitOffer>, number]>([
  ['the invoice asks for less than the visit costs', 35, { selected: true }, 1],
  ['it asks for all', 70, { selected: true }, 0],
  ['it isn’t for the visit', 35, {}, 0],
  [
    'the visit is done and became cheaper',
    35,
    { selected: true, visit: { ...visit, status: 'completed' } },
    0,
  ],
])('a deposit may be meant, which needs an invoice of its own: %s', async (_case, amount, offer, times) => {
  await open(offer, [{ id: 'a', description: 'Mowing', amount, rate: amount }]);
  expect(screen.queryAllByText(/For a deposit, choose “Not this one”/)).toHaveLength(times);
});
