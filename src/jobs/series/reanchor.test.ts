import 'fake-indexeddb/auto';
import { expect, test } from 'vitest';
import { storage } from '@/platform/storage';
import { setClock } from '../../../tests/support/clock';
import { queueReanchor } from './reanchor';

const intent = {
  businessId: 'b1',
  jobId: 'j1',
  clientId: 'c1',
  serviceType: 'Mowing',
  price: 60,
  durationMinutes: 45,
  frequency: 'Weekly',
  originalDate: '2025-03-01',
  newDate: '2025-03-10',
  inheritTemplate: true,
};

test('a visit that moves again is rebuilt once, from where its series still stands', async () => {
  setClock('2025-02-27T08:00[UTC]');
  await queueReanchor({ ...intent, jobId: 'forgotten' });
  setClock('2025-03-02T09:00[UTC]');
  await Promise.all([
    queueReanchor(intent),
    queueReanchor({ ...intent, businessId: 'b2' }),
    queueReanchor({ ...intent, originalDate: '2025-03-10', newDate: '2025-03-12' }),
  ]);

  expect(JSON.parse((await storage.get('@pending_reanchors'))!)).toMatchObject([
    { businessId: 'b2', jobId: 'j1' },
    { businessId: 'b1', jobId: 'j1', originalDate: '2025-03-01', newDate: '2025-03-12' },
  ]);
});
