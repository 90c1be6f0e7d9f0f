import { FALLBACK_WORDS, STANDARD_TEXTS } from '../../../../supabase/functions/_shared/templates/standard.ts';

export const messageTemplates = {
  autopayCardLine: 'Prefer to use a card? Tap here instead: {link}',
  badgeCustom: 'Custom',
  badgeDefault: 'Default',
  charCount: {
    one: '{count} character',
    other: '{count} characters',
  },
  consentNote:
    'Texting clients has rules. Keep these for visits and invoices, only text clients who agreed to hear from you, and stop when they ask you to.',
  defaults: STANDARD_TEXTS,
  defaultsLanguageNote:
    'The standard texts go to clients in English. Anything you write is sent exactly as you wrote it.',
  fallbackProvider: 'your service provider',
  fallbackService: FALLBACK_WORDS.service,
  fallbackSoon: FALLBACK_WORDS.arrival,
  fallbackUs: 'us',
  groupAutopay: 'AUTOPAY',
  groupInvoices: 'INVOICES AND QUOTES',
  groupVisits: 'VISITS',
  insertLabel: 'Tap to add to your message',
  intro: 'Change the wording of the texts Tavrel gets ready for you. Your crew sends the same wording.',
  linkAlwaysAdded:
    'The invoice link is always sent, even if you take {link} out. If an invoice has no link, the standard text goes instead.',
  longHint: 'About {count} texts long: long texts can arrive as more than one message.',
  nameFallback: FALLBACK_WORDS.name,
  notReady: 'Custom messages switch on with the next update. Until then texts use the standard wording.',
  ownerOnly: 'Only the business owner can change these texts. Your texts use the owner’s wording.',
  placeholders: {
    address: 'Address',
    amount: 'Amount',
    business_name: 'Business name',
    client_first_name: 'Client first name',
    date: 'Date',
    day: 'Day',
    invoice_number: 'Invoice number',
    link: 'Link',
    service: 'Service',
    time: 'Arrival time',
  },
  previewEmpty: 'Type a message to see how it looks.',
  previewLabel: 'PREVIEW',
  reset: 'Reset to default',
  resetDone: 'Back to the standard wording',
  sample: {
    address: '12 Fern Lane',
    business_name: 'Fern Lane Gardens',
    client_first_name: 'Jess',
    date: 'Thursday 12 Jun',
    day: 'Thursday',
    service: 'lawn mowing',
    time: '9:30 am',
  },
  save: 'Save message',
  saved: 'Message saved',
  saveFailed: 'Couldn’t save the message. Check your signal and try again.',
  types: {
    autopay_setup: {
      name: 'AutoPay invite',
      when: 'Client › AutoPay setup link, sent by text.',
    },
    booking_confirmation: {
      name: 'Booking confirmation',
      when: 'Notify Clients › the text button, for upcoming visits.',
    },
    booking_reminder: {
      name: 'Booking reminder',
      when: 'Send Arrival ETA on a job booked for another day.',
    },
    booking_reschedule: {
      name: 'Rescheduled visit',
      when: 'Notify Clients › the text button, after a visit moves.',
    },
    day_before: {
      name: 'Coming tomorrow',
      when: 'Day Closure › the text button next to tomorrow’s jobs.',
    },
    eta_later_today: {
      name: 'Coming later today',
      when: 'Send Arrival ETA, when the visit is more than 2 hours away.',
    },
    eta_now: {
      name: 'On my way',
      when: 'Job › Message Client › Send Arrival ETA, when the visit is under 2 hours away.',
    },
    invoice_email_also: {
      name: 'Invoice, also emailed',
      when: 'Sending an invoice by email and text together.',
    },
    invoice_follow_up: {
      name: 'Invoice follow-up',
      when: 'Invoice options › SMS Follow-up.',
    },
    invoice_reminder: {
      name: 'Overdue reminder',
      when: 'Day Closure › the text button on an overdue invoice.',
    },
    invoice_send: {
      name: 'Invoice',
      when: 'Sending an invoice by text or the share button.',
    },
    quote_email_also: {
      name: 'Quote, also emailed',
      when: 'Sending a quote by email and text together.',
    },
    quote_send: {
      name: 'Quote',
      when: 'Sending a quote by text or the share button.',
    },
  },
  unsupported: 'Can’t be filled in this message, so it’s left out: {list}',
};
