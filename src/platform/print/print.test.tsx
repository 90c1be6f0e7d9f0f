import { expect, test, vi } from 'vitest';
import { sharePdf } from '.';

test('a page that is printed stays until the next tap, as iPhones draw it again for the chosen printer', async () => {
  const printer = Object.assign(new EventTarget(), { print: vi.fn() });
  vi.spyOn(HTMLIFrameElement.prototype, 'contentWindow', 'get').mockReturnValue(printer as never);
  const shared = sharePdf('profit.pdf', '<h1>Profit</h1>');
  const frame = document.querySelector('iframe')!;
  frame.dispatchEvent(new Event('load'));
  expect(await shared).toBe('shared');
  expect(printer.print).toHaveBeenCalledOnce();

  printer.dispatchEvent(new Event('afterprint'));
  expect(frame.isConnected).toBe(true);
  document.body.dispatchEvent(new Event('pointerdown', { bubbles: true }));
  expect(frame.isConnected).toBe(false);
});
