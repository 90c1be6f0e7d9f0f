/*
 * Holds the list of message types with the placeholders that each can fill, and cleans the
 * wordings that a business has stored. The types and the key lists are derived from `PLACEHOLDERS`
 * and `COMPOSER_TEMPLATE_NAMES`, so a new entry there reaches the type guard, the link rule and
 * `normalizeMessageTemplates` by itself.
 */
import { isRecord } from '../isRecord.ts';

// Which texts to clients a business can reword, and what each can say.

const MESSAGE_PLACEHOLDERS = [
  'client_first_name',
  'service',
  'address',
  'time',
  'day',
  'date',
  'business_name',
  'invoice_number',
  'amount',
  'link',
] as const;
export type MessagePlaceholder = (typeof MESSAGE_PLACEHOLDERS)[number];

/** Ready to be shown: an amount has its currency symbol, a day is in words. */
export type MessageVars = Partial<Record<MessagePlaceholder, string | number | null>>;

/**
 * `as const` keeps the keys and names literal, which the types below need. A quote's number goes
 * by `invoice_number` too.
 */
const PLACEHOLDERS = {
  eta_now: ['client_first_name', 'service', 'time', 'address'],
  eta_later_today: ['client_first_name', 'service', 'time', 'address'],
  booking_reminder: ['client_first_name', 'service', 'day', 'address'],
  day_before: ['client_first_name', 'service', 'day'],
  booking_confirmation: ['client_first_name', 'service', 'business_name', 'date', 'time'],
  booking_reschedule: ['client_first_name', 'service', 'business_name', 'date', 'time'],
  invoice_send: ['client_first_name', 'business_name', 'invoice_number', 'amount', 'link'],
  invoice_email_also: ['client_first_name', 'business_name', 'invoice_number', 'amount', 'link'],
  quote_send: ['client_first_name', 'business_name', 'invoice_number', 'link'],
  quote_email_also: ['client_first_name', 'business_name', 'invoice_number', 'link'],
  invoice_reminder: ['client_first_name', 'invoice_number', 'amount', 'link'],
  invoice_follow_up: ['client_first_name', 'service', 'invoice_number', 'link'],
  autopay_setup: ['client_first_name', 'business_name', 'link'],
} as const;

export type MessageTemplateType = keyof typeof PLACEHOLDERS;

/**
 * The same object under a wider type, so that `includes` and `find` take any placeholder. The
 * assignment also makes the compiler refuse a misspelt name in the lists.
 */
export const TEMPLATE_PLACEHOLDERS: Record<MessageTemplateType, readonly MessagePlaceholder[]> = PLACEHOLDERS;
export const MESSAGE_TEMPLATE_TYPES = Object.keys(PLACEHOLDERS) as readonly MessageTemplateType[];

/** These texts always carry their link, whatever the business's wording. */
export const LINK_REQUIRED_TYPES: ReadonlySet<MessageTemplateType> = new Set(
  MESSAGE_TEMPLATE_TYPES.filter((type) => TEMPLATE_PLACEHOLDERS[type].includes('link')),
);

/**
 * Compares with the listed keys, so inherited names such as "toString" don't pass.
 */
export const isMessageTemplateType = (value: unknown): value is MessageTemplateType =>
  MESSAGE_TEMPLATE_TYPES.some((type) => type === value);

/** The composer's saved texts, which are stored in `profiles.message_templates` too. */
export const COMPOSER_TEMPLATE_NAMES = [
  'onWay',
  'late',
  'rain',
  'holiday',
  'price',
  'changeDay',
  'seasonStart',
  'seasonEnd',
] as const;

type TemplateKey =
  | MessageTemplateType
  | `composer_${'text' | 'email'}_${(typeof COMPOSER_TEMPLATE_NAMES)[number]}`;

/**
 * Each composer name gives two keys: "late" becomes `composer_text_late` and
 * `composer_email_late`.
 */
const TEMPLATE_KEYS: TemplateKey[] = [
  ...MESSAGE_TEMPLATE_TYPES,
  ...COMPOSER_TEMPLATE_NAMES.flatMap((name) => [`composer_text_${name}`, `composer_email_${name}`] as const),
];

/** The business's own wordings, from `profiles.message_templates`. */
export type MessageTemplateMap = Partial<Record<TemplateKey, string>>;

export const MAX_TEMPLATE_LENGTH = 500;

/**
 * Takes any stored value and never throws for a wrong shape: null or a list without these keys
 * gives an empty map. Unknown keys are dropped, as only `TEMPLATE_KEYS` are read.
 */
export function normalizeMessageTemplates(stored: unknown): MessageTemplateMap {
  const templates: MessageTemplateMap = {};
  for (const key of TEMPLATE_KEYS) {
    const value = isRecord(stored) && stored[key];
    const text = typeof value === 'string' ? value.slice(0, MAX_TEMPLATE_LENGTH) : '';
    // A blank wording leaves its key out, so a key that is present has words. The text itself is
    // kept untrimmed.
    if (text.trim()) templates[key] = text;
  }
  return templates;
}
