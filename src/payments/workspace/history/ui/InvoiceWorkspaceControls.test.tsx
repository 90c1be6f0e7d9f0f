import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { InvoiceWorkspaceControls } from './InvoiceWorkspaceControls';

test('a pill shows its count, also of 0, and the selected one leads back to all items', () => {
  const onSelect = vi.fn();
  render(
    <InvoiceWorkspaceControls
      selected="paid"
      onSelect={onSelect}
      counts={{ toInvoice: 2, owed: 0, paid: 3 }}
      sizeControl={null}
      summary="Paid"
      periodLabel="All Time"
      onPeriod={vi.fn()}
      restricted={false}
      onClear={vi.fn()}
    />,
  );
  for (const name of ['To Invoice (2)', 'Owed (0)', 'Paid (3)']) {
    fireEvent.click(screen.getByRole('button', { name }));
  }
  expect(onSelect.mock.calls.flat()).toEqual(['unpaid', 'invoiced', 'all']);
});
