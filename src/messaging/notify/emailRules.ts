import { type BillingColumns, defaultContact } from '@/clients/properties/addressee';
import type { Row } from '@/core/database';

// Who gets an e-mail, at which address, and about which visits.

type Id = string | null | undefined;
type Mailed = Pick<Row<'clients'>, 'email'>;
type Contacts = Partial<Pick<BillingColumns, 'emails'>> | null | undefined;

/** If the property has a list of contacts without an e-mail address, the client's own address isn't used. */
export function communicationEmail(client: Mailed, propertyId: Id, contacts: Contacts): string | null {
  const own = propertyId ? defaultContact(contacts?.emails, 'email') : undefined;
  return own === undefined ? client.email : own;
}

/** Notices only go to the client's own address. For another address, the user needs the phone's mail app. */
export const needsPropertyEmailHandoff = (
  client: Mailed,
  propertyId: Id,
  contacts: Contacts,
  isUnsettled: boolean,
): boolean =>
  !!propertyId && (isUnsettled || communicationEmail(client, propertyId, contacts) !== client.email);

/** The visits that are offered for booking e-mails. In a reschedule, these are the moved visits, whatever their day. */
export function bookingCandidates<
  Visit extends Pick<Row<'jobs'>, 'id' | 'client_id' | 'scheduled_date' | 'day_told_at'>,
>(
  visits: readonly Visit[],
  clientIds: ReadonlySet<string>,
  firstDay: string,
  lastDay: string,
  isReschedule: boolean,
  movedIds: ReadonlySet<string>,
  includeNotified = false,
): Visit[] {
  return visits.filter((visit) => {
    const { id, client_id, scheduled_date: day } = visit;
    if (!client_id || !clientIds.has(client_id)) return false;
    if (isReschedule) return movedIds.has(id);
    return !!day && day >= firstDay && day <= lastDay && (includeNotified || !visit.day_told_at);
  });
}

export const firstSelectedBooking = <Visit extends { id: string }>(
  candidates: readonly Visit[],
  selectedIds: ReadonlySet<string>,
): Visit | undefined => candidates.find(({ id }) => selectedIds.has(id));

/** The composer offers booking e-mails only for the visits of a day or a week, and for visits that were moved. */
export const offersBookingEmails = (audience: string, isReschedule: boolean): boolean =>
  isReschedule || audience === 'today' || audience === 'week';

export function canQueueEmail(
  kind: string,
  audience: string,
  isReschedule: boolean,
  note: string,
  recipientCount: number,
  bookingCount: number,
): boolean {
  if (!recipientCount) return false;
  return kind === 'booking' ? offersBookingEmails(audience, isReschedule) && bookingCount > 0 : !!note.trim();
}

/** Whether `known` can be shown until the client has loaded, or if that fails. */
export const canUseCachedSingle = (clientId: Id, known?: { id: string } | null): boolean =>
  !!clientId && known?.id === clientId;
