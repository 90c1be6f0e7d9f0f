import { afterEach, expect, test, vi } from 'vitest';
import { copyText } from '../clipboard';
import { shareText } from '.';

const fails = (name: string) => () => Promise.reject(new DOMException('No', name));

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['has a share sheet', async () => {}, 'shared', []],
  ['has one, which the user closes', fails('AbortError'), 'dismissed', []],
  ['refuses its share sheet', fails('NotAllowedError'), 'copied', ['Pay here']],
  ['has none', undefined, 'copied', ['Pay here']],
])('a text in a browser that %s', async (_case, share, outcome, onClipboard) => {
  const copied: string[] = [];
  vi.stubGlobal('navigator', { share, clipboard: { writeText: async (text: string) => copied.push(text) } });
  expect(await shareText('Pay here')).toBe(outcome);
  expect(copied).toEqual(onClipboard);
});

test('a text that the browser refuses is never called copied', async () => {
  vi.stubGlobal('navigator', { clipboard: { writeText: fails('NotAllowedError') } });
  document.execCommand = () => false; // the older way to copy refuses without throwing
  await expect(copyText('Pay here')).rejects.toThrow();
  await expect(shareText('Pay here')).rejects.toThrow();
});
