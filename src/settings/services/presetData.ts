import { getClient } from '@/core/backend/state';
import { countedOf, DataError, dataOf } from '@/core/net';
import type { CachedJob } from '@/core/offline/caches';
import type { UserService } from '@/jobs/fields/services';
import { changeJobsOnline, sendWaitingTaps } from '@/jobs/writes/writeOnline';
import type { PresetValues } from './presetForm';

const JOBS_MS = 15_000;

export async function updateService(businessId: string, id: string, values: PresetValues): Promise<void> {
  const update = getClient().from('user_services').update(values).match({ id, user_id: businessId });
  const changed = await dataOf(update.select('id'));
  // Deleted on another phone. The caller has the words for it.
  if (!changed.length) throw new Error();
}

export const deleteService = (businessId: string, id: string): Promise<unknown> =>
  dataOf(getClient().from('user_services').delete().match({ id, user_id: businessId }), JOBS_MS);

type Priced = Pick<UserService, 'service_name'> & { default_price: number };

const isBooked =
  ({ service_name }: Priced) =>
  (job: CachedJob): boolean =>
    job.status === 'pending' && job.service_type === service_name;

const changeOf = (service: Priced, newPrice: number) => ({
  p_service_name: service.service_name,
  p_old_price: service.default_price,
  p_new_price: newPrice,
});

/** How many booked visits of series can follow the service to its new price. None if the backend refuses to tell. */
export async function countVisitsAtPrice(service: Priced, newPrice: number): Promise<number> {
  // A price that the owner gave one of them without a network counts too.
  await sendWaitingTaps(isBooked(service));
  const visits = getClient().rpc('visits_at_service_price', changeOf(service, newPrice), {
    count: 'exact',
    head: true,
  });
  try {
    return (await countedOf(visits)).count;
  } catch (failure) {
    if (failure instanceof DataError) return 0;
    throw failure;
  }
}

/** Gives those visits the new price. */
export const changeVisitPrices = (service: Priced, newPrice: number): Promise<unknown> =>
  changeJobsOnline(isBooked(service), () =>
    dataOf(getClient().rpc('change_service_price', changeOf(service, newPrice)), JOBS_MS),
  );
