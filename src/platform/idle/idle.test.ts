import { afterEach, expect, test, vi } from 'vitest';
import { whenIdle } from './index.web';

afterEach(() => vi.unstubAllGlobals());

const animation = (endTime: number, finished: Promise<unknown>) => ({
  effect: { getComputedTiming: () => ({ endTime }) },
  finished,
});

test('a browser waits for a closing sheet, but not for a spinner', async () => {
  let isSheetGone = false;
  const sheet = new Promise((resolve) => setTimeout(resolve)).then(() => (isSheetGone = true));
  const spinner = new Promise(() => {});
  vi.stubGlobal('document', { getAnimations: () => [animation(250, sheet), animation(Infinity, spinner)] });
  await whenIdle();
  expect(isSheetGone).toBe(true);
});
