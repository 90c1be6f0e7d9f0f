import { getIsoDateInTz } from '@/core/businessDay';
import { getCachedBusinessId } from '@/core/identity';
import { getCachedJobs } from '@/core/offline/caches';
import { dayInWords } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { frequencyLabel, t } from '@/i18n/messages';
import { normalizeFrequency } from '@/jobs/frequencies';
import { isJobOfClient } from '@/jobs/writes/phoneCopy';
import { mayBeOnline } from '@/core/connection';
import { businessZone, selectedProperty } from '../derived';
import {
  combineSeriesCheckRows,
  findExistingSeries,
  type SeriesCandidate,
  type SeriesCheck,
} from '@/jobs/series/clientSeries';
import type { Wizard } from '../types';
import { fetchSeriesRecords } from './seriesData';

export const UNKNOWN: SeriesCheck = { candidate: null, state: 'unknown', offline: false };

/** Whether the client already has a series of this service at this address. Throws if the backend fails. */
export async function checkExistingSeries(w: Wizard): Promise<SeriesCheck> {
  const { client, serviceName } = w.store.get();
  const work = { service: serviceName, propertyId: selectedProperty(w)?.id ?? null };
  const businessId = getCachedBusinessId();
  if (!businessId || !client?.id) return UNKNOWN;
  const today = getIsoDateInTz(businessZone(w), new Date());
  const [isReachable, cached] = await Promise.all([mayBeOnline(), getCachedJobs()]);

  if (!isReachable) {
    // The phone's copy is only a part of the schedule: it can show a series, but not that there is none.
    const rows = cached.filter(isJobOfClient(client.id));
    const candidate = findExistingSeries(rows, work, today, [], new Set(rows.map(({ id }) => id)));
    return { candidate, state: candidate ? 'ready' : 'unknown', offline: true };
  }

  const records = await fetchSeriesRecords(businessId, client.id, today);
  if (!records) return UNKNOWN;
  const { rows, localIds } = combineSeriesCheckRows(records.visits, cached, businessId, client.id);
  const candidate = findExistingSeries(rows, work, today, records.balances, localIds);
  return { candidate, state: 'ready', offline: false };
}

/** "Nora already has weekly Mowing on Tuesdays (next: 4 Mar)", with the address if the client has several. */
export function describeSeries(w: Wizard, candidate: SeriesCandidate | null): string | null {
  const visit = candidate?.visit;
  if (!visit?.scheduled_date) return null;
  const { client, serviceName, properties } = w.store.get();
  const address = properties.length ? (selectedProperty(w) ?? client)?.address_text : null;
  const locale = getDateLocale();
  const series = {
    client: client?.name || t('term.client'),
    frequency: frequencyLabel(normalizeFrequency(visit.frequency) ?? visit.frequency).toLocaleLowerCase(
      locale,
    ),
    service: visit.service_type || serviceName,
    weekday: dayInWords(visit.scheduled_date, { weekday: 'long' }, locale),
    next: dayInWords(visit.scheduled_date, { day: 'numeric', month: 'short' }, locale),
  };
  return address
    ? t('quickAdd.duplicateSeriesAtNotice', { ...series, address })
    : t('quickAdd.duplicateSeriesNotice', series);
}
