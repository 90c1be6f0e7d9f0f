/*
 * Renders the line items step with an offered visit and checks the day on its button and the note
 * on other visits.
 */
import { act, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { StepLineItems } from './StepLineItems';

vi.mock('@/core/businessDay', async (original) => ({
  ...(await original()),
  // Denver is behind UTC, so a bare date read as midnight UTC would fall on the evening before:
  // 2025-04-10 would show as Wednesday the 9th, not Thursday the 10th.
  resolveBusinessTz: () => 'America/Denver',
}));

test('an offered visit keeps its own day west of Greenwich, and what isn’t chosen stays to be invoiced', async () => {
  const visit = { scheduled_date: '2025-04-10', service_type: 'Mowing', price: 70 };
  const step = (
    <StepLineItems
      canProceed
      lines={[]}
      presets={[]}
      currencySymbol="$"
      visitMatch={{ visit, selected: false, leavesVisits: true, onUse: vi.fn(), onDismiss: vi.fn() }}
      setLines={vi.fn()}
      onNext={vi.fn()}
    />
  );
  await act(async () => void render(step));
  expect(screen.getByRole('button', { name: /Use it$/ }).textContent).toMatch(/Thu.* 10/);
  screen.getByText(/stay under “To Invoice”.* choose “Won't Invoice”/);
});
