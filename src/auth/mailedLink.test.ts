import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { offlinePhone } from '../../tests/support/offlinePhone.ts';
import { people } from '../../tests/support/people.ts';
import type { Region } from '../../local/region.ts';
import { switchClientToRegion } from '@/core/backend/client';
import { bundledConfig, getClient, getRegion } from '@/core/backend/state';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { followMailedLink } from './mailedLink';

const opened = vi.hoisted(() => ({ link: '' }));
vi.mock('@/platform/mailedLink', () => ({ takeMailedLink: () => opened.link }));

const backend = freshBackend();
const phone = offlinePhone(backend);
const ask = vi.fn<DialogHost>();
const { owner, stranger } = people;

beforeEach(() => void __registerDialogHost(ask.mockReset()));
afterEach(() => switchClientToRegion(bundledConfig('AU')));

async function follow(who: 'owner' | 'stranger', region: Region) {
  const { session } = (await (await backend.clientFor(who, region)).auth.getSession()).data;
  opened.link = `#access_token=${session!.access_token}&refresh_token=${session!.refresh_token}&type=recovery`;
  return followMailedLink();
}
const signedIn = async () => [(await getClient().auth.getSession()).data.session?.user.email, getRegion()];

test.each([
  ['stays who they are', 'AU', false, [owner.email, 'AU'], owner.email],
  ['stays who they are, also across regions', 'US', false, [owner.email, 'AU'], owner.email],
  ['can switch, and is signed out where they were', 'US', true, [stranger.email, 'US'], undefined],
] as const)('whom a link would sign in as somebody else %s', async (_case, region, agrees, end, left) => {
  ask.mockResolvedValue(agrees);
  expect(await follow('stranger', region)).toBe(agrees);
  const message = t('auth.switchAccountBody', { current: owner.email, next: stranger.email });
  expect(ask.mock.calls).toEqual([[expect.objectContaining({ kind: 'confirm', message })]]);
  expect([await signedIn(), phone.toasts]).toEqual([end, []]);
  await switchClientToRegion(bundledConfig('AU'));
  expect(await signedIn()).toEqual([left, 'AU']);
});

test('who follows a link of their own is asked nothing', async () => {
  expect(await follow('owner', 'AU')).toBe(true);
  expect([ask.mock.calls, phone.toasts]).toEqual([[], []]);
});

test('where nobody was signed in, a link says who is now', async () => {
  await getClient().auth.signOut({ scope: 'local' });
  expect(await follow('stranger', 'US')).toBe(true);
  expect(await signedIn()).toEqual([stranger.email, 'US']);
  expect([ask.mock.calls, phone.toasts]).toEqual([[], [t('auth.signedInAs', { email: stranger.email })]]);
});
