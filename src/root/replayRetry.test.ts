import { expect, test, vi } from 'vitest';
import { day } from '../../supabase/tests/visits.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { freshPhone } from '../../tests/support/freshPhone.ts';
import { getCachedBusinessId } from '@/core/identity';
import { updateJobOffline } from '@/core/offline/writers';
import { queueReanchor } from '@/jobs/series/reanchor';
import { keepRetryingReplay } from './replayRetry';

const backend = freshBackend();
const phone = freshPhone(backend);

function passMinute() {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const stop = keepRetryingReplay();
  vi.advanceTimersByTime(60_000);
  stop();
  vi.useRealTimers();
}

test('what waits arrives though no screen is open and the network has reported nothing', async () => {
  const job = await phone.job({ frequency: 'Weekly', scheduled_date: day(0), price: 60 });
  await updateJobOffline(job.id, { price: 75 });
  passMinute();
  await expect.poll(() => phone.read(job.id)).toMatchObject({ price: 75 });

  await queueReanchor({
    businessId: getCachedBusinessId()!,
    jobId: job.id,
    clientId: job.client_id!,
    serviceType: job.service_type!,
    price: 75,
    durationMinutes: 45,
    frequency: 'Weekly',
    originalDate: day(0),
    newDate: day(0),
    inheritTemplate: true,
    changed: ['price'],
  });
  passMinute();
  const prices = async () => {
    const { rows } = await backend.regions.AU.db.query(
      'select distinct price::integer from jobs where client_id = $1',
      [job.client_id],
    );
    return rows.map(({ price }) => price);
  };
  await expect.poll(prices).toEqual([75]);
});
