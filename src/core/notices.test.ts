import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';
import { setCachedBusinessId } from './identity';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { notifyAdminI18n, type PushNotice } from './notices';

const backend = freshBackend();

test("the owner hears of the crew's skipped job in their own language, once the business is known", async () => {
  const { db, outbox } = backend.regions.AU;
  await db.query(
    `update profiles set push_token = 'ExponentPushToken[owner]', language = 'es' where id = $1`,
    [people.owner.id],
  );
  await signInApp(backend, 'crew');
  const notice: PushNotice = {
    titleKey: 'crew.skippedJobNotifTitle',
    params: { name: 'Cora' },
    fallbackTitle: 'Cora skipped a job',
    fallbackBody: 'Ada — Dog in the yard',
  };
  setCachedBusinessId(null);
  notifyAdminI18n(notice, { screen: 'AdminHome' });
  setCachedBusinessId(people.owner.id);
  notifyAdminI18n(notice, { screen: 'AdminHome' });

  await expect
    .poll(() => outbox.list(), { timeout: 30_000 })
    .toMatchObject([
      { subject: 'Cora saltó un trabajo', body: 'Ada — Dog in the yard', data: { screen: 'AdminHome' } },
    ]);
  expect(backend.faults.requests({ method: 'POST', path: /send-push-notification/ })).toHaveLength(1);
});
