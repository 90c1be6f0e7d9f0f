import type { Language } from '../language.ts';

// Our own wording of the texts to clients. The app's catalogues take it from here.

export const STANDARD_TEXTS = {
  autopay_setup:
    'Hi {client_first_name}, {business_name} has invited you to set up AutoPay for automatic payments after each visit.\nSet up once - payments happen automatically.\nTap to set up: {link}',
  booking_confirmation:
    'Hi {client_first_name}, just confirming your {service} with {business_name} on {date} (~{time}). No action needed!',
  booking_reminder:
    "Hi {client_first_name}, just confirming I've got you booked in for the {service} on {day}. See you then!",
  booking_reschedule:
    'Schedule update: Hi {client_first_name}, your {service} with {business_name} has moved to {date} (~{time}). No action needed!',
  day_before: 'Hi {client_first_name}, coming tomorrow.',
  eta_later_today:
    "Hi {client_first_name}, I'll be heading your way for the {service} later today (approx {time}). See you then!",
  eta_now: 'Hi {client_first_name}, heading to you now for the {service}. (ETA ~ {time}) See you soon!',
  invoice_email_also:
    'Hey {client_first_name}, sent you an invoice via email. Here is the link in case it went to spam: {link}',
  invoice_follow_up:
    'Hi {client_first_name}, just organising the books for the week. Could you please check on the invoice for {service}? Thanks! {link}',
  invoice_reminder: 'Hi {client_first_name}, reminder: invoice #{invoice_number} is now due. {link}',
  invoice_send: 'Hey {client_first_name}, here is your invoice #{invoice_number}: {link}',
  quote_email_also:
    'Hey {client_first_name}, sent you a quote from {business_name} via email. Here is the link in case it went to spam: {link}',
  quote_send: 'Hey {client_first_name}, here is your quote #{invoice_number} from {business_name}: {link}',
};

export const FALLBACK_WORDS = { name: 'there', service: 'service', arrival: 'soon' };

/** The name that the app gives to a visit that only prepares a quote. Its job has it in the language of the booker's app. */
export const SITE_VISIT: Record<Language, string> = { en: 'Site visit', es: 'Visita para cotizar' };

/** The name of a job's service in a text to its client. Translates only `SITE_VISIT`, as members typed the others. */
export const serviceIn = (language: Language, service: string): string =>
  Object.values(SITE_VISIT).includes(service) ? SITE_VISIT[language] : service;
