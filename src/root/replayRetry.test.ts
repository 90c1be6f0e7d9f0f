import { expect, onTestFinished, test, vi } from 'vitest';
import { freshBackend } from '../../tests/support/backend.ts';
import { offlinePhone } from '../../tests/support/offlinePhone.ts';
import { onReplayed } from '@/core/offline/replay';
import { updateJobOffline } from '@/core/offline/writers';
import { keepRetryingReplay } from './replayRetry';

const phone = offlinePhone(freshBackend());

test('a waiting change arrives though no screen is open and the network has reported nothing', async () => {
  const job = await phone.job();
  await updateJobOffline(job.id, { notes: 'Side gate' });
  const replayed = new Promise<void>((resolve) => onTestFinished(onReplayed(resolve)));

  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const stop = keepRetryingReplay();
  vi.advanceTimersByTime(60_000);
  stop();
  vi.useRealTimers();

  await replayed;
  expect(await phone.read(job.id)).toMatchObject({ notes: 'Side gate' });
});
