import { expect, test, vi } from 'vitest';

async function openPage() {
  vi.resetModules();
  return (await import('.')).restarts;
}

test('a page is on while its tab is open', async () => {
  const mark = await (await openPage()).mark();
  vi.setSystemTime(Date.now() + 1000);
  expect(await (await openPage()).wasOffSince(mark)).toBe(false);
  sessionStorage.clear(); // as when the tab is closed
  expect(await (await openPage()).wasOffSince(mark)).toBe(true);
  vi.useRealTimers();
});
