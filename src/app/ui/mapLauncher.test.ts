import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import { copyText } from '@/platform/clipboard';
import { links } from '@/platform/links';
import { storage } from '@/platform/storage';
import { __registerDialogHost, __registerToastHost } from '@/core/dialogs';
import { getDefaultMapApp, openChosenMap, openMap, promptSetDefault, setDefaultMapApp } from './mapLauncher';

vi.mock('@/platform/clipboard', () => ({ copyText: vi.fn() }));
const canOpen = vi.spyOn(links, 'canOpen');
const open = vi.spyOn(links, 'open');

let told: string[];
beforeEach(() => {
  told = [];
  __registerToastHost(({ message }) => told.push(message));
  canOpen.mockResolvedValue(true);
  open.mockReset().mockResolvedValue();
});

const street = '7 Fern St, Büro #2';
const encoded = '7%20Fern%20St%2C%20B%C3%BCro%20%232';

test.each([
  ['google', ` ${street} `, `https://www.google.com/maps/search/?api=1&query=${encoded}`],
  ['waze', { address: street, name: 'Ada' }, `https://waze.com/ul?q=${encoded}&navigate=yes`],
  ['apple', { formatted_address: street, address: 'Old' }, `https://maps.apple.com/?q=${encoded}`],
] as const)('opens %s', async (type, address, url) => {
  await openMap({ address, type });
  expect(open.mock.calls).toEqual([[url]]);
  expect(told).toEqual([]);
});

test('tells what stands in the way', async () => {
  for (const address of ['  ', 7, null, {}]) await openMap({ address, type: 'google' });
  expect(told.splice(0)).toEqual(Array(4).fill('The address for this client is missing or invalid.'));
  canOpen.mockResolvedValueOnce(false);
  await openMap({ address: street, type: 'waze' });
  expect(open).not.toHaveBeenCalled();
  open.mockRejectedValueOnce(new Error('blocked'));
  await openMap({ address: street, type: 'waze' });
  expect(told).toEqual(['Could not open waze maps.', 'Failed to open map app.']);
});

test('copies the plain address, and leaves the telling to who asked for it', async () => {
  const onCopy = vi.fn();
  await openMap({ address: street, type: 'copy', onCopy });
  expect(told).toEqual([]);
  await openMap({ address: street, type: 'copy' });
  expect(vi.mocked(copyText).mock.calls).toEqual([[street], [street]]);
  expect([onCopy.mock.calls.length, told]).toEqual([1, ['Address copied to clipboard.']]);
});

test('keeps an app for good only after a yes, and goes on either way', async () => {
  await storage.set('tavrel_default_map_app', 'toString');
  const kept: unknown[] = [];
  for (const answer of [false, true]) {
    __registerDialogHost(async () => answer);
    await promptSetDefault('waze', async () => void kept.push(await getDefaultMapApp()));
  }
  expect(kept).toEqual([null, 'waze']);

  setDefaultMapApp(null);
  expect(await getDefaultMapApp()).toBeNull();
});

test('opens the usual app right at the tap, as Safari refuses pages that open any later', async () => {
  const isOpenAtTap = async () => {
    for (let i = 0; i < 50; i++) await Promise.resolve(); // no storage answers meanwhile
    return open.mock.calls.length === 1;
  };
  __registerDialogHost(async () => true);
  void promptSetDefault('waze', () => openMap({ address: street, type: 'waze' }));
  expect(await isOpenAtTap()).toBe(true);

  open.mockClear();
  void openChosenMap({ address: street, type: 'google' });
  expect(await isOpenAtTap()).toBe(true);
});
