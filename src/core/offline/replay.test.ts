import 'fake-indexeddb/auto';
import { beforeAll, expect, test } from 'vitest';
import { connectReplay } from '@/app/replaySteps';
import { setCachedBusinessId, setCachedUserId } from '@/core/identity';
import { signInApp } from '../../../tests/support/app';
import { freshBackend } from '../../../tests/support/backend';
import { people } from '../../../tests/support/people';
import { aClient, aJob } from '../../../tests/support/records';
import { getCachedJobs, mergeServerJobs } from './caches';
import { getQueue } from './queue';
import { syncOfflineActions } from './replay';
import { updateJobOffline } from './writers';

const backend = freshBackend();

beforeAll(async () => {
  connectReplay();
  await signInApp(backend, 'owner');
  setCachedUserId(people.owner.id);
  setCachedBusinessId(people.owner.id);
});

test('F9', async () => {
  const client = aClient();
  await backend.insert('clients', [client]);
  const job = aJob({ client_id: client.id });
  await backend.insert('jobs', [job]);
  const office = await backend.clientFor('office');
  const read = async () => (await office.from('jobs').select('*').eq('id', job.id).single()).data!;
  await mergeServerJobs([await read()]);
  await updateJobOffline(job.id, { notes: 'gate code 12' });
  expect((await getCachedJobs())[0]).toMatchObject({ notes: 'gate code 12', _dirty: true });
  backend.faults.next({ method: 'PATCH' }, 'lost-answer');
  expect(await syncOfflineActions()).toBe(0);
  await updateJobOffline(job.id, { notes: 'gate code 13', price: 70 }, job.updated_at);
  expect(await getQueue()).toHaveLength(2);
  expect(await syncOfflineActions()).toBe(2);
  expect(await read()).toMatchObject({ notes: 'gate code 13', price: 70 });
  console.log(
    backend.faults.requests().map((r) => `${r.method} ${r.path}${r.query.slice(0, 80)} ${r.status}`),
  );
});
