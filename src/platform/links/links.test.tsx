import { expect, test, vi } from 'vitest';
import { links } from '.';

test('opens no scripts, and a blocked window is a failure', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  expect(await links.canOpen('javascript:alert(1)')).toBe(false);
  await expect(links.open('javascript:alert(1)')).rejects.toThrow();
  expect(open).not.toHaveBeenCalled();
  await expect(links.open('https://maps.example')).rejects.toThrow();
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
