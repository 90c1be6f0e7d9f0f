import { render, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { InlineError } from './InlineError';
import { Sheet } from './Sheet';

test('a sheet scrolls up to an error that appears far above the tapped button', async () => {
  vi.spyOn(Element.prototype, 'getBoundingClientRect').mockImplementation(function (this: Element) {
    return this.matches('[role=alert]') ? new DOMRect(0, -200, 300, 40) : new DOMRect(0, 100, 300, 400);
  });
  const scroll = vi.spyOn(Element.prototype, 'scroll').mockImplementation(() => {});
  const sheet = (message: string | null) => (
    <Sheet visible title="New service" onClose={vi.fn()}>
      <InlineError message={message} />
    </Sheet>
  );
  const { rerender } = render(sheet(null));
  expect(scroll).not.toHaveBeenCalled();
  rerender(sheet('Service name is required.'));
  await waitFor(() => expect(scroll).toHaveBeenCalledWith(expect.objectContaining({ top: 0 })));
});
