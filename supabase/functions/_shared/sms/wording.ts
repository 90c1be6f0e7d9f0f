import { daysBetween } from '../businessDay.ts';
import { clockTime } from '../clockTime.ts';
import { clientDateLocaleTag, messageDate } from '../templates/dates.ts';
import { firstNameOf, withoutLinks } from '../names.ts';
import { fillTemplate, foldSmartPunctuation } from '../templates/fill.ts';
import { inAscii, inSmsLetters } from '../templates/segments.ts';
import { FALLBACK_WORDS, serviceIn, STANDARD_TEXTS } from '../templates/standard.ts';
import type { MessageTemplateType, MessageVars } from '../templates/templateTypes.ts';
import type { TextingBusiness } from './texting.ts';
import type { SmsTemplate } from './wire.ts';

// Businesses share a phone number, so all texts are in the standard wording, never in a business's own.

type Signer = Pick<TextingBusiness, 'business_name' | 'phone' | 'country'>;

export interface Addressing {
  business: Signer;
  clientName: string;
}

/**
 * Breaks up links in what a business typed. Otherwise strangers could sign up and send scam from our number. Also
 * replaces accented letters that the SMS alphabet lacks: with one of them, a text holds only 70 characters.
 */
const unlinked = (text: string): string => withoutLinks(inSmsLetters(foldSmartPunctuation(text)));

function worded(type: MessageTemplateType, { business, clientName }: Addressing, vars: MessageVars): string {
  const client_first_name = unlinked(inAscii(firstNameOf(clientName))) || FALLBACK_WORDS.name;
  return fillTemplate(STANDARD_TEXTS[type], type, {
    ...vars,
    client_first_name,
    business_name: unlinked(business.business_name ?? ''),
  });
}

/** Turns "14:15 - 14:30" into "2:15 pm - 2:30 pm". Other words stay. */
export const spokenTimes = (arrival: string, localeTag: string): string =>
  arrival.replace(/\b(\d?\d:\d\d)(:\d\d)?\b(?!\s*[ap]\.?m)/gi, (_, time: string) =>
    clockTime(time.padStart('HH:MM'.length, '0'), localeTag),
  );

interface Visit {
  service: string | null;
  day: string;
  time: string | null;
  /** The date at the business when the text is sent. */
  today: string;
}

export function visitSmsBody(
  template: Exclude<SmsTemplate, 'invoice_send' | 'invoice_reminder'>,
  to: Addressing,
  { service, day, time, today }: Visit,
): string {
  const locale = clientDateLocaleTag(to.business.country);
  const vars = {
    service: unlinked(serviceIn('en', service?.trim() || FALLBACK_WORDS.service)),
    time: time && unlinked(spokenTimes(time, locale)),
  };
  const daysAhead = daysBetween(today, day);
  if (template === 'on_my_way' && daysAhead <= 0)
    return worded('eta_now', to, { ...vars, time: vars.time ?? FALLBACK_WORDS.arrival });
  // If the visit is on a later day, "Heading to you now" would be untrue. If it isn't tomorrow, "coming tomorrow" would
  // be untrue. Then the text only confirms the booking.
  const isUntrue = template === 'on_my_way' || (template === 'day_before' && daysAhead !== 1);
  const type = isUntrue ? 'booking_confirmation' : template;
  return worded(type, to, { ...vars, date: messageDate(day, locale) });
}

export const invoiceSmsBody = (
  template: 'invoice_send' | 'invoice_reminder',
  to: Addressing,
  vars: Pick<MessageVars, 'invoice_number' | 'link'>,
): string => worded(template, to, vars);

/**
 * Signs a text. Leaves out the business's name if the text contains it, or half of these texts would cost two credits.
 * The first text that a client gets from a business also says how to opt out.
 */
export function signed(body: string, { business_name, phone }: Signer, isFirst: boolean): string {
  const name = unlinked(business_name ?? '').trim();
  const signature = [!body.includes(` ${name} `) && name, unlinked(phone ?? '').trim()]
    .filter(Boolean)
    .join(' ');
  return [body, signature && `- ${signature}`, isFirst && 'Reply STOP to opt out'].filter(Boolean).join('\n');
}
