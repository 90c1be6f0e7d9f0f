import { en } from '@/i18n/catalog/en';
import { fill } from '@/i18n/fill';
import { firstNameOf } from '@/i18n/names';
import { nowIn } from '@/scheduling/clock';

// Texts to clients are in English, whatever language the app speaks. A business can't reword them yet, and
// only those about an arrival, a quote or an unpaid invoice are ever made.

export type MessageTemplateType =
  | 'invoice_follow_up'
  | 'eta_now'
  | 'eta_later_today'
  | 'booking_reminder'
  | 'quote_send'
  | 'quote_email_also';

export type MessageVars = Partial<
  Record<
    | 'client_first_name'
    | 'business_name'
    | 'service'
    | 'address'
    | 'time'
    | 'day'
    | 'invoice_number'
    | 'link',
    string
  >
>;

type ClientWord = 'nameFallback' | 'fallbackUs' | 'fallbackProvider' | 'fallbackService' | 'fallbackSoon';

export const clientTextWord = (key: ClientWord): string => en.messageTemplates[key];

/** For screens from which a text may soon be written: it would load the business's own wordings. */
export function warmMessageTemplates(): void {}

export async function composeMessage(type: MessageTemplateType, vars: MessageVars): Promise<string> {
  const client_first_name = vars.client_first_name?.trim() || clientTextWord('nameFallback');
  return fill(en.messageTemplates.defaults[type], { ...vars, client_first_name });
}

const DATE_LOCALES = new Map([
  ['US', 'en-US'],
  ['CA', 'en-CA'],
  ['NZ', 'en-NZ'],
  ['GB', 'en-GB'],
  ['UK', 'en-GB'],
]);

export const clientDateLocaleTag = (country?: string | null): string =>
  DATE_LOCALES.get(country?.toUpperCase() ?? '') ?? 'en-AU';

/** "Thursday"; empty for what is no day. */
export function messageWeekday(day: string, localeTag: string): string {
  const date = new Date(day.slice(0, 10));
  if (Number.isNaN(date.getTime())) return '';
  return date.toLocaleDateString(localeTag, { weekday: 'long', timeZone: 'UTC' });
}

export function businessClock(tzid?: string | null): { todayKey: string; nowMinutes: number } {
  const now = nowIn(tzid);
  return { todayKey: now.toPlainDate().toString(), nowMinutes: now.hour * 60 + now.minute };
}

interface EtaRequest {
  clientName?: string | null;
  service?: string | null;
  serviceFallback: string;
  address?: string | null;
  /** Today when it is missing. */
  jobDate?: string | null;
  todayKey: string;
  startMinutes?: number | null;
  nowMinutes: number;
  /** When the client can expect us, in words. */
  arrival: string;
  localeTag: string;
}

const ON_THE_WAY_MINUTES = 120;

/** Which text tells a client of their visit: on the way, later today, or booked for another day. */
export function etaMessageRequest(request: EtaRequest): { type: MessageTemplateType; vars: MessageVars } {
  const { jobDate, todayKey, startMinutes, nowMinutes } = request;
  const vars = {
    client_first_name: firstNameOf(request.clientName),
    service: request.service?.trim() || request.serviceFallback,
    address: request.address ?? '',
  };
  if (jobDate && jobDate !== todayKey) {
    return { type: 'booking_reminder', vars: { ...vars, day: messageWeekday(jobDate, request.localeTag) } };
  }
  const isLater = (startMinutes ?? nowMinutes) - nowMinutes > ON_THE_WAY_MINUTES;
  return { type: isLater ? 'eta_later_today' : 'eta_now', vars: { ...vars, time: request.arrival } };
}
