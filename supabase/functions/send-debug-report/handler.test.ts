import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { people } from '../../../tests/support/people.ts';

const backend = freshBackend();

test('a report is kept as it came, but for who sent it', async () => {
  const report = {
    logs: '{"event":"start"}\n',
    platform: 'android',
    breadcrumbs: [{ message: 'cut 😀'.slice(0, 5) }],
  };
  const app = await backend.clientFor('crew');
  const { data } = await app.functions.invoke('send-debug-report', {
    body: { ...report, user_id: 'somebody' },
  });
  expect(data).toEqual({ success: true });
  const { rows } = await backend.regions.AU.db.query('select body from debug_reports');
  expect(rows).toEqual([
    { body: { ...report, breadcrumbs: [{ message: 'cut \ufffd' }], user_id: people.crew.id } },
  ]);
});
