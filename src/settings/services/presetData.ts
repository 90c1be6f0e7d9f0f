import { getClient } from '@/core/backend/state';
import { changesOf, saveEdit, type ColumnGroup } from '@/core/edits';
import { amountText } from '@/core/money';
import { dataAndCountOf, DataError, dataOf } from '@/core/net';
import type { CachedJob } from '@/core/offline/caches';
import { t } from '@/i18n/messages';
import type { UserService } from '@/jobs/fields/services';
import { changeJobsOnline, sendWaitingTaps } from '@/jobs/writes/writeOnline';
import { serviceNameKey } from '../../../supabase/functions/_shared/serviceNameKey';
import { formOfPreset, type PresetValues, readPreset } from './presetForm';

const JOBS_MS = 15_000;

const PRICE: ColumnGroup<'user_services'> = {
  columns: [
    'default_price',
    'duration_minutes',
    'is_unit_billing',
    'unit_line_items_template',
    'service_breakdown_notes',
  ],
  show: ({ default_price, duration_minutes }) =>
    [amountText(default_price), duration_minutes && `${duration_minutes}${t('common.minutesShort')}`]
      .filter(Boolean)
      .join(' · '),
};

/** Saves the owner's changes to a service. Null if another change conflicts, and the owner goes back to the form. */
export const updateService = (
  businessId: string,
  service: UserService,
  values: PresetValues,
): Promise<UserService | null> => {
  const changes = changesOf(values, Object(readPreset(formOfPreset(service))));
  const edit = { loaded: service, changes, together: [PRICE] };
  return saveEdit('user_services', { id: service.id, user_id: businessId }, edit);
};

export const deleteService = (businessId: string, id: string): Promise<unknown> =>
  dataOf(getClient().from('user_services').delete().match({ id, user_id: businessId }), JOBS_MS);

type Priced = Pick<UserService, 'service_name'> & { default_price: number };

const isBooked =
  ({ service_name }: Priced) =>
  (job: CachedJob): boolean =>
    job.status === 'pending' && serviceNameKey(job.service_type) === serviceNameKey(service_name);

const changeOf = (service: Priced, newPrice: number) => ({
  p_service_name: service.service_name,
  p_old_price: service.default_price,
  p_new_price: newPrice,
});

/** How many booked visits of series can get the service's new price. 0 after a `DataError`. */
export async function countVisitsAtPrice(service: Priced, newPrice: number): Promise<number> {
  // Prices that were changed offline must be sent before the visits are counted.
  await sendWaitingTaps(isBooked(service));
  const visits = getClient().rpc('visits_at_service_price', changeOf(service, newPrice), {
    count: 'exact',
    head: true,
  });
  try {
    return (await dataAndCountOf(visits)).count;
  } catch (failure) {
    if (failure instanceof DataError) return 0;
    throw failure;
  }
}

/** Gives the new price to the visits that `countVisitsAtPrice` counts. */
export const changeVisitPrices = (service: Priced, newPrice: number): Promise<unknown> =>
  changeJobsOnline(isBooked(service), () =>
    dataOf(getClient().rpc('change_service_price', changeOf(service, newPrice)), JOBS_MS),
  );
