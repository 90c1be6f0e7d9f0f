import { z } from 'zod';
import { businessNameOf } from '../documents/records.ts';
import { present, trimmed, formattersFor } from '../documents/formatters.ts';
import { usableAddress } from '../emailAddress.ts';
import { isArrivalOverToday } from '../sendTime.ts';
import { hasGreeting } from '../sentences.ts';
import { serviceIn } from '../templates/standard.ts';
import { greeting } from './letter.ts';
import { postalLineOf } from './wire.ts';

// The words of booking notices and of a business's own messages: plain text, with an empty line between paragraphs.

export interface Notice {
  subject: string;
  body: string;
}

interface Parties {
  client_name: string;
  business: Parameters<typeof businessNameOf>[0] & { email: string | null };
}

export interface Visit extends Parties {
  scheduled_date: string;
  fixed_start_time: string | null;
  /** The arrival time that the client was last told for this day. */
  told_arrival: string | null;
  service_type: string | null;
  address: string | null;
  business: Parties['business'] & { phone: string | null; country: string | null; tzid: string | null };
}

/** A row of `visits_to_notify`. */
export interface VisitToTell extends Visit {
  id: string;
  client_id: string;
  /** The visit only prepares a quote. */
  is_for_quote: boolean;
  known_day: string | null;
  recipient: string;
}

export interface BookingDetails {
  isReschedule?: boolean;
  /** The visit's day before its last move. */
  previousDay?: string;
  /** The day on which the client expects the visit, as they may not know of an earlier move. Null if its series moved. */
  knownDay?: string | null;
  /** "HH:MM". If undefined, the mail says "to be confirmed". If null, it names no time. */
  eta?: string | null;
  note?: string;
}

export function bookingNotice(visit: Visit, { isReschedule, eta, note, ...days }: BookingDetails): Notice {
  const { country } = visit.business;
  const name = businessNameOf(visit.business);
  const { day, time } = formattersFor(country);
  const date = `${weekdayOf(visit.scheduled_date)}, ${day(visit.scheduled_date)}`;
  // Without their former day, clients of a series could take their next visit for the moved one.
  const formerDay = days.knownDay ?? days.previousDay;
  const from = formerDay && formerDay !== visit.scheduled_date ? ` from ${day(formerDay)}` : '';
  const agreed = lockedTimeOf(visit);
  const isTold = eta && (eta === agreed || !isArrivalOverToday(visit.business, visit.scheduled_date, eta));
  const details = present([
    trimmed(visit.service_type) && `Service: ${serviceIn('en', trimmed(visit.service_type))}`,
    `Date: ${date}`,
    eta !== null && `Time: ${isTold ? `about ${time(eta)}` : 'to be confirmed'}`,
    trimmed(visit.address) && `Address: ${trimmed(visit.address)}`,
  ]);
  const hasNewTime = agreed && visit.told_arrival && visit.told_arrival !== agreed;
  const news = hasNewTime ? 'Your visit has a new time.' : 'Your visit is booked.';
  const opening = isReschedule ? `Your visit has moved${from} to ${date}.` : news;
  return {
    subject: `Your visit from ${name} ${isReschedule ? 'has moved to' : 'on'} ${date}`,
    body: signed(visit, present([opening, details.join('\n'), note]), visit.business.phone),
  };
}

/** "HH:MM", if the visit's start was agreed. */
export const lockedTimeOf = ({ fixed_start_time }: Pick<Visit, 'fixed_start_time'>) =>
  z.iso.time().safeParse(fixed_start_time?.padStart('HH:MM'.length, '0')).data?.slice(0, 'HH:MM'.length);

/** The app's preview has the same words: `phase6.emailPreview`. */
export function ownWordsNotice(
  parties: Parties & { business: Parameters<typeof postalLineOf>[0] },
  message: string,
  unsubscribePage: string,
): Notice {
  const name = businessNameOf(parties.business);
  const wayOut = `Don't want emails like this from ${name}? Unsubscribe: ${unsubscribePage}`;
  const foot = present([wayOut, postalLineOf(parties.business, name)]);
  return { subject: `Update from ${name}`, body: [signed(parties, [message]), ...foot].join('\n\n') };
}

const signed = ({ client_name, business }: Parties, paragraphs: string[], phone?: string | null): string =>
  present([
    !hasGreeting(paragraphs[0]!) && greeting(client_name).text,
    ...paragraphs,
    present(['Thank you,', businessNameOf(business), trimmed(phone)]).join('\n'),
    // Apple hides the address of some owners, and then answers reach nobody.
    usableAddress(business.email) && 'If you have questions, just reply to this email.',
  ]).join('\n\n');

const weekdayOf = (day: string) =>
  new Date(day).toLocaleDateString('en', { weekday: 'long', timeZone: 'UTC' });
