import { propertyPhoneForApp } from '@/clients/properties/addressee';
import { getBusinessDateOffset } from '@/core/businessDay';
import {
  bookingCandidates,
  communicationEmail,
  needsPropertyEmailHandoff,
  offersBookingEmails,
} from '../notify/emailRules';
import type { ComposerClient, ComposerJob, ComposerState } from './types';

// Who is in the audience, and which of them a message can reach.

interface Recipient extends ComposerClient {
  /** The phone number or e-mail address, of the client or the property. */
  address: string;
}

export type Reach = ReturnType<typeof reachOf>;

function daysOf(targetDate: string | undefined, today: string) {
  const runDate = targetDate ?? today;
  return {
    today,
    tomorrow: getBusinessDateOffset(today, 1),
    runDate,
    weekEnd: getBusinessDateOffset(runDate, 6),
  };
}

export function reachOf(state: ComposerState, today: string) {
  const { options, audience, channel, billing } = state;
  const { propertyId, isReschedule = false } = options;
  const days = daysOf(options.targetDate, today);
  const lastDay = audience === 'today' ? days.runDate : days.weekEnd;
  const jobsByClient = groupByClient(state.jobs);

  const audienceClients = state.clients.filter(({ id }) =>
    isInAudience(id, state, jobsByClient.get(id) ?? [], days.runDate, lastDay),
  );
  const isPropertyUnverified = !!propertyId && state.load !== 'loaded';
  const needsMailApp =
    audience === 'one' &&
    channel === 'email' &&
    audienceClients.some((client) =>
      needsPropertyEmailHandoff(client, propertyId, billing, isPropertyUnverified),
    );

  const addressed: Recipient[] = [];
  const missing: ComposerClient[] = [];
  for (const client of audienceClients) {
    const address = addressOf(client, state, isPropertyUnverified);
    if (address) addressed.push({ ...client, address });
    else missing.push(client);
  }
  const isBookingTemplate = channel === 'email' && state.template === 'booking';
  // Clients get notices of their own visits even if they have unsubscribed.
  const isAboutVisits = state.template === 'changeDay';
  const isUnsubscribed = (client: ComposerClient) =>
    channel === 'email' &&
    !isBookingTemplate &&
    !!client.isUnsubscribed &&
    !(isAboutVisits && jobsByClient.has(client.id));
  const reachable = needsMailApp ? [] : addressed.filter((client) => !isUnsubscribed(client));
  const unsubscribed = needsMailApp ? [] : addressed.filter(isUnsubscribed);
  // If a single client has unsubscribed, the user can still answer them from the phone's mail app.
  const toAnswer = audience === 'one' ? unsubscribed : [];

  const candidates = bookingCandidates(
    state.jobs,
    idsOf(audienceClients),
    days.runDate,
    lastDay,
    isReschedule,
    new Set(options.jobIds),
    state.includeNotified,
  );
  const selected = candidates.filter(({ id }) => state.selectedJobIds.has(id));
  const bookedIds = new Set(selected.map(({ client_id }) => client_id));
  const isMeant = ({ id }: ComposerClient) => !isBookingTemplate || bookedIds.has(id);
  const recipients = reachable.filter(isMeant);
  const recipientIds = idsOf(recipients);

  return {
    ...days,
    jobsByClient,
    clientsById: new Map(state.clients.map((client) => [client.id, client])),
    audienceClients,
    isPropertyUnverified,
    /** The e-mail queue can't write to this property's contact, or the contact isn't loaded. */
    needsMailApp,
    /** The address for the phone's mail app, for a single client. */
    mailAppAddress: (needsMailApp && !isPropertyUnverified ? addressed : toAnswer)[0]?.address ?? null,
    reachable,
    missing,
    /** Clients with an address who don't get this e-mail, as they have unsubscribed. */
    unsubscribed,
    /** The visits that the user can select for booking e-mails. */
    candidates,
    isBookingTemplate,
    isAboutVisits,
    isBookingMode: isBookingTemplate && offersBookingEmails(audience, isReschedule),
    /** The reachable clients; for booking e-mails only those with a selected visit. */
    recipients,
    unreachableCount: missing.filter(isMeant).length,
    bookingsToSend: selected.filter(({ client_id }) => client_id && recipientIds.has(client_id)),
  };
}

export const idsOf = (records: readonly { id: string }[]): Set<string> =>
  new Set(records.map(({ id }) => id));

function groupByClient(jobs: readonly ComposerJob[]): Map<string, ComposerJob[]> {
  const groups = new Map<string, ComposerJob[]>();
  for (const job of jobs) {
    if (!job.client_id) continue;
    if (!groups.has(job.client_id)) groups.set(job.client_id, []);
    groups.get(job.client_id)!.push(job);
  }
  return groups;
}

function isInAudience(
  id: string,
  state: ComposerState,
  jobs: ComposerJob[],
  firstDay: string,
  lastDay: string,
): boolean {
  switch (state.audience) {
    case 'all':
      return true;
    case 'one':
      return id === state.options.clientId;
    case 'picked':
      return state.pickedClientIds.has(id);
    case 'seasonal':
      return state.seasonalClientIds.has(id);
    case 'active':
      return jobs.length > 0;
    case 'today':
    case 'week':
      return jobs.some(({ scheduled_date: day }) => day && day >= firstDay && day <= lastDay);
  }
}

function addressOf(
  client: ComposerClient,
  state: ComposerState,
  isPropertyUnverified: boolean,
): string | null {
  const { audience, channel, options, billing } = state;
  if (audience !== 'one') return channel === 'email' ? client.email : client.phone;
  if (channel === 'email') return communicationEmail(client, options.propertyId, billing);
  // Until the property is known, no text is sent: the client's number could be the wrong person's.
  return isPropertyUnverified ? null : propertyPhoneForApp(client, billing);
}
