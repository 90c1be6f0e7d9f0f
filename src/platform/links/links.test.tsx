import { expect, test, vi } from 'vitest';
import { links } from '.';

test('opens no scripts, and a blocked window is a failure', async () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null);
  expect(await links.canOpen('javascript:alert(1)')).toBe(false);
  await expect(links.open('javascript:alert(1)')).rejects.toThrow();
  expect(open).not.toHaveBeenCalled();
  await expect(links.open('https://maps.example')).rejects.toThrow();
});
