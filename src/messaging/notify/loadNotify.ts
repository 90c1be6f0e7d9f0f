import { loadPropertyBillingsStrict } from '@/clients/properties/propertyBilling';
import { daysFrom } from '@/core/businessDay';
import { getCachedCountry } from '@/core/identity';
import { t } from '@/i18n/messages';
import {
  type MessageTemplateMap,
  normalizeMessageTemplates,
} from '../../../supabase/functions/_shared/templates/templateTypes';
import { needsPropertyEmailHandoff } from './emailRules';
import { fetchClients, fetchProfile, fetchRunVisits, fetchUnsubscribedIds, fetchVisits } from './notifyData';
import type { NotifyClient, NotifyVisit } from './types';
import { businessZoneFor } from './visitRules';
import { type NotifyClientTime, visitTimesFromNow } from './visitTimes';

/** For how many days the upcoming visits are listed, including today. */
export const NOTIFY_DAYS = 14;

export interface NotifyLoad {
  visits: NotifyVisit[];
  clients: NotifyClient[];
  /** Moved visits are ticked from the start. */
  ticked: string[];
  /** Missing when it couldn't be read: the visits then have no arrival times. */
  profile?: {
    zone: string;
    businessName: string;
    /** The business's own wordings. */
    savedTemplates: MessageTemplateMap;
  };
}

export interface NotifyQuery {
  businessId: string | null;
  clientsMode: boolean;
  /** The moved visits. Without them, the upcoming ones are listed. */
  jobIds?: readonly string[];
  /** The business's today. */
  today: string;
}

type VisitRow = Awaited<ReturnType<typeof fetchRunVisits>>[number];
type ClientRow = Awaited<ReturnType<typeof fetchClients>>[number] & { isUnsubscribed: boolean };

/** Loads the notify wizard's lists. Throws if a list can't be read completely. */
export async function loadNotify(query: NotifyQuery): Promise<NotifyLoad> {
  const { businessId, clientsMode, today } = query;
  if (!businessId) throw new Error('Not signed in');
  const movedIds = clientsMode ? undefined : query.jobIds;
  const [{ rows, runs }, found, unsubscribedIds, profile] = await Promise.all([
    movedIds ? fetchMoved(businessId, movedIds) : fetchUpcoming(businessId, today),
    fetchClients(businessId),
    fetchUnsubscribedIds(businessId),
    fetchProfile(businessId).catch(() => null), // the visits can be listed without their times
  ]);

  const clientRows = found.map((client) => ({ ...client, isUnsubscribed: unsubscribedIds.has(client.id) }));
  const clients = new Map(clientRows.map((client) => [client.id, client]));
  const times = profile ? visitTimesFromNow(runs, profile) : new Map<string, NotifyClientTime>();
  const hasSiteEmail = await siteEmailCheck(rows);
  const visits = rows.flatMap((row) => {
    const client = clients.get(row.client_id ?? '');
    return client && row.scheduled_date
      ? visitOf(row, row.scheduled_date, client, times.get(row.id), hasSiteEmail(row, client))
      : [];
  });
  return {
    visits,
    clients: clientsWith(clientRows, visits),
    ticked: movedIds ? visits.map(({ jobId }) => jobId) : [],
    ...(profile && {
      profile: {
        zone: businessZoneFor(profile.tzid, getCachedCountry()),
        businessName: profile.business_name || t('phase6.serverBusinessFallback'),
        savedTemplates: normalizeMessageTemplates(profile.message_templates),
      },
    }),
  };
}

/** `rows` are the visits to list, `runs` the whole runs of their days. */
async function fetchUpcoming(businessId: string, today: string) {
  const runs = await fetchRunVisits(businessId, daysFrom(today, NOTIFY_DAYS));
  return { rows: runs.filter(({ status }) => status === 'pending'), runs };
}

async function fetchMoved(businessId: string, jobIds: readonly string[]) {
  const rows = await fetchVisits(businessId, jobIds);
  const days = new Set(rows.flatMap(({ scheduled_date }) => scheduled_date ?? []));
  return { rows, runs: await fetchRunVisits(businessId, [...days]) };
}

/**
 * Returns a function that tells whether a visit's notices can't go to the client's own e-mail address. It returns true
 * if that is unknown.
 */
async function siteEmailCheck(rows: readonly VisitRow[]) {
  const propertyIds = new Set(rows.flatMap(({ property_id }) => property_id ?? []));
  const billings = await loadPropertyBillingsStrict([...propertyIds]).catch(() => null);
  return ({ property_id }: VisitRow, client: ClientRow): boolean =>
    needsPropertyEmailHandoff(client, property_id, billings?.get(property_id ?? ''), !billings);
}

const nameOf = ({ name }: ClientRow): string => name || t('clients.unnamed');
const contactOf = ({ email, phone, use_whatsapp, isUnsubscribed }: ClientRow) => ({
  email,
  phone,
  useWhatsapp: use_whatsapp === true,
  isUnsubscribed,
});

const visitOf = (
  row: VisitRow,
  date: string,
  client: ClientRow,
  arrival: NotifyClientTime | undefined,
  siteEmail: boolean,
): NotifyVisit => ({
  jobId: row.id,
  clientId: client.id,
  name: nameOf(client),
  date,
  address: row.location_address?.trim() || client.address_text?.trim() || null,
  eta: arrival?.time ?? null,
  etaExact: !!arrival?.time && arrival.exact,
  service: row.service_type ?? '',
  runOrder: row.sort_order ?? 0,
  ...contactOf(client),
  siteEmail,
  confirmedAt: row.day_told_at ?? null,
  emailStatus: row.email_status,
});

function clientsWith(rows: readonly ClientRow[], visits: readonly NotifyVisit[]): NotifyClient[] {
  const nextVisits = new Map<string, string>();
  for (const { clientId, date } of visits) {
    const known = nextVisits.get(clientId);
    if (!known || date < known) nextVisits.set(clientId, date);
  }
  return rows.map((client) => ({
    clientId: client.id,
    name: nameOf(client),
    address: client.address_text?.trim() || null,
    ...contactOf(client),
    nextVisit: nextVisits.get(client.id) ?? null,
  }));
}
