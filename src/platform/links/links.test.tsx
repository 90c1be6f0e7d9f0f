import { expect, test, vi } from 'vitest';
import { links } from '.';

test('opens no scripts, and in the place of the app what the browser gives no window', async () => {
  const [open, location, noteLeaving] = [vi.fn(() => null), { href: '' }, vi.fn()];
  addEventListener('beforeunload', noteLeaving, { once: true });
  vi.stubGlobal('window', { open, location });
  expect(await links.canOpen('javascript:alert(1)')).toBe(false);
  await expect(links.open('javascript:alert(1)')).rejects.toThrow();
  expect(open).not.toHaveBeenCalled();
  await links.open('https://maps.example');
  vi.unstubAllGlobals();
  expect(location.href).toBe('https://maps.example');
  expect(noteLeaving).toHaveBeenCalledOnce();
});

test.each([
  ['iPhone; CPU iPhone OS 18_0 like Mac OS X', 'sms:0400111222&body=On%20my%20way?'],
  ['Macintosh; Intel Mac OS X 10_15_7', 'sms:0400111222&body=On%20my%20way?'], // an iPad
  ['Linux; Android 15; Pixel 9', 'sms:0400111222?body=On%20my%20way?'],
])('a text is written out in a browser on %s', async (device, address) => {
  vi.spyOn(navigator, 'userAgent', 'get').mockReturnValue(`Mozilla/5.0 (${device})`);
  vi.spyOn(navigator, 'maxTouchPoints', 'get').mockReturnValue(5);
  const location = { href: '' };
  vi.stubGlobal('window', { location });
  await links.open('sms:0400111222?body=On%20my%20way?');
  vi.unstubAllGlobals();
  expect(location.href).toBe(address);
});
