/*
 * Follows links mailed by a local backend and checks who is signed in afterwards, and in which
 * region. A link goes from the region's outbox into the mocked page address, from which
 * `mailedLink` reads it as in the app. The tests count on the owner being signed in to AU at the
 * start, and a fake dialog host answers the question whether to switch accounts.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { freshPhone } from '../../tests/support/freshPhone.ts';
import { people } from '../../tests/support/people.ts';
import type { Region } from '../../local/region.ts';
import { switchClientToRegion } from '@/core/backend/client';
import { bundledConfig, getClient, getRegion } from '@/core/backend/state';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { followMailedLink, type MailedLink, mailedLink } from './mailedLink';

/**
 * Hoisted because the mock's factory uses it. The address is read anew at each call, so `mailTo`
 * can open another page at any time.
 */
const page = vi.hoisted(() => ({ url: '' }));
vi.mock('@/platform/sitePage', () => ({ sitePage: { address: () => new URL(page.url) } }));

const backend = freshBackend();
freshPhone(backend);
const ask = vi.fn<DialogHost>();
const { owner, stranger } = people;

beforeEach(() => {
  __registerDialogHost(ask.mockReset());
  // Several tests mail the same stranger shortly after one another, so no wait between mails may
  // apply.
  for (const { settings } of Object.values(backend.regions)) settings.AUTH_MAIL_INTERVAL_SECONDS = '0';
});
afterEach(async () => {
  backend.faults.reset();
  await switchClientToRegion(bundledConfig('AU'));
});

/** Mails a link, and opens the page with it. */
async function mailTo(who: 'owner' | 'stranger', region: Region): Promise<MailedLink> {
  const { email } = people[who];
  await (await backend.clientFor(undefined, region)).auth.resetPasswordForEmail(email);
  const mail = backend.regions[region].outbox.list().find(({ to }) => to === email);
  page.url = /http\S+/.exec(mail!.body)![0];
  return mailedLink()!;
}
const signedIn = async () => [(await getClient().auth.getSession()).data.session?.user.email, getRegion()];

// The columns after the name are the region that mails the link, the answer to the question, who
// is signed in at the end and where, and who is still signed in to AU.
test.each([
  ['stays who they are', 'AU', false, [owner.email, 'AU'], owner.email],
  ['stays who they are, also across regions', 'US', false, [owner.email, 'AU'], owner.email],
  ['can switch, and is signed out where they were', 'US', true, [stranger.email, 'US'], undefined],
] as const)('whom a link would sign in as somebody else %s', async (_case, region, agrees, end, left) => {
  ask.mockResolvedValue(agrees);
  const followed = await followMailedLink(await mailTo('stranger', region));
  // A reset link is for a new password, so this would be true in each row if declining didn't end
  // the matter first.
  expect(followed).toEqual({ isForNewPassword: agrees });
  const message = t('auth.switchAccountBody', { current: owner.email, next: stranger.email });
  expect(ask.mock.calls).toEqual([[expect.objectContaining({ kind: 'confirm', message })]]);
  expect(await signedIn()).toEqual(end);
  // Each region has its own stored session. Going back to AU shows whether the owner's was removed
  // after the switch to US, or would have come back to life.
  await switchClientToRegion(bundledConfig('AU'));
  expect(await signedIn()).toEqual([left, 'AU']);
});

test('who follows a link of their own is asked nothing, and it works once', async () => {
  const link = await mailTo('owner', 'AU');
  expect(await followMailedLink(link)).toEqual({ isForNewPassword: true });
  // Every region now refuses the used link as expired, which gives null and not an exception.
  expect(await followMailedLink(link)).toBeNull();
  expect(ask.mock.calls).toEqual([]);
});

test('where nobody was signed in, a link tells who is now, also after a try without a network', async () => {
  await getClient().auth.signOut({ scope: 'local' });
  const link = await mailTo('stranger', 'US');
  // The link is tried in all three regions at once, so three cuts make the whole first try fail.
  // The link stays unused, and the second try succeeds.
  backend.faults.next({ path: '/auth/v1/verify' }, 'cut', { times: 3 });
  await expect(followMailedLink(link)).rejects.toThrow();
  expect(await followMailedLink(link)).toEqual({ isForNewPassword: true, newcomer: stranger.email });
  expect([await signedIn(), ask.mock.calls]).toEqual([[stranger.email, 'US'], []]);
});
