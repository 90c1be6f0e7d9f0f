// What the app and the texting functions say to each other.

/** The countries whose businesses can have us text their clients. */
export const TEXTING_COUNTRIES = ['AU', 'US'] as const;
export type TextingCountry = (typeof TEXTING_COUNTRIES)[number];

export const SMS_TEMPLATES = [
  'on_my_way',
  'booking_confirmation',
  'booking_reschedule',
  'day_before',
  'invoice_send',
  'invoice_reminder',
] as const;
export type SmsTemplate = (typeof SMS_TEMPLATES)[number];

export const SMS_REFUSALS = [
  'feature_off',
  'not_us',
  'not_in_pilot',
  'no_sender',
  'sender_not_approved',
  'no_client',
  'no_phone',
  'opted_out',
  'no_consent',
  'empty_body',
  'too_long',
  'bad_kind',
  'bad_request',
  'allowance_used',
  'already_sent',
  'outside_hours',
  'not_configured',
  'provider_error',
  'unconfirmed',
  'internal',
  'forbidden',
  'unauthorized',
  'no_business_name',
  'no_contact_phone',
  'bad_send_time',
  'already_scheduled',
  'visit_moved',
  'day_limit',
] as const;
export type SmsRefusal = (typeof SMS_REFUSALS)[number];

/** For how long a bought pack of credits lasts. */
export const PACK_DAYS = 180;

/** "underway": the buyer has paid, but the bank hasn't confirmed it yet. */
export const PACK_OUTCOMES = ['paid', 'underway', 'unpaid'] as const;
export type PackOutcome = (typeof PACK_OUTCOMES)[number];
