import { expect, test, vi } from 'vitest';

async function openPage() {
  vi.resetModules();
  return (await import('.')).restarts;
}

test('a page is on while its tab is open', async () => {
  vi.setSystemTime(1000);
  await openPage();
  vi.setSystemTime(3000);
  expect(await (await openPage()).uptimeMs()).toBe(2000);
  sessionStorage.clear(); // as when the tab is closed
  expect(await (await openPage()).uptimeMs()).toBe(0);
  vi.useRealTimers();
});
