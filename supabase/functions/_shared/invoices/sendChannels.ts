/** In the order in which they are offered. */
const SEND_CHANNELS = ['sms', 'email', 'both', 'share'] as const;

/**
 * How an invoice or a quote reaches the client. "both" is e-mail and text message, "share" a link handed to any app.
 */
export type SendChannel = (typeof SEND_CHANNELS)[number];

/** What a business can choose for all its clients. Without a choice the app decides. */
export const ACCOUNT_DEFAULTS = ['both', 'email', 'sms'] as const;
export type AccountDefault = (typeof ACCOUNT_DEFAULTS)[number];

/** Which of the client's contact details can be used. The caller judges that. */
export interface ChannelContacts {
  hasPhone: boolean;
  hasEmail: boolean;
}

export const isSendChannel = (value: unknown): value is SendChannel =>
  SEND_CHANNELS.some((channel) => channel === value);

export const isAccountDefault = (value: unknown): value is AccountDefault =>
  ACCOUNT_DEFAULTS.some((channel) => channel === value);

function channelFromSentVia(sentVia?: string | null): SendChannel | null {
  const via = sentVia?.trim().toLowerCase();
  if (via === 'email+sms' || via === 'sms+email') return 'both';
  return via === 'sms' || via === 'email' || via === 'share' ? via : null;
}

function isChannelAvailable(channel: unknown, { hasPhone, hasEmail }: ChannelContacts): boolean {
  const available = { sms: hasPhone, email: hasEmail, both: hasPhone && hasEmail, share: true };
  return isSendChannel(channel) && available[channel];
}

export const availableChannels = (contacts: ChannelContacts): SendChannel[] =>
  SEND_CHANNELS.filter((channel) => isChannelAvailable(channel, contacts));

const ifAvailable = (channel: unknown, contacts: ChannelContacts): SendChannel | undefined =>
  availableChannels(contacts).find((available) => available === channel);

function byContacts({ hasPhone, hasEmail }: ChannelContacts): SendChannel {
  if (hasPhone) return hasEmail ? 'both' : 'sms';
  return hasEmail ? 'email' : 'share';
}

const fromAccountDefault = (accountDefault: AccountDefault, contacts: ChannelContacts): SendChannel =>
  ifAvailable(accountDefault, contacts) ?? byContacts(contacts);

interface ChannelChoices extends ChannelContacts {
  /** The client's `invoice_delivery`. */
  saved?: string | null;
  /** The business's `default_invoice_delivery`. */
  accountDefault?: string | null;
}

function chosenChannel({ saved, accountDefault, ...contacts }: ChannelChoices): SendChannel | undefined {
  const usual = isAccountDefault(accountDefault) ? fromAccountDefault(accountDefault, contacts) : undefined;
  return ifAvailable(saved, contacts) ?? usual;
}

export function resolveDefaultChannel(client: ChannelChoices & { lastSentVia?: string | null }): SendChannel {
  return (
    chosenChannel(client) ?? ifAvailable(channelFromSentVia(client.lastSentVia), client) ?? byContacts(client)
  );
}

/**
 * The channel when many invoices are sent at once. Ignores how earlier invoices were sent. A client may have got them
 * as texts from the owner's own phone, but that is no reason to text the client from our number.
 */
export const bulkChannel = (client: ChannelChoices): SendChannel =>
  chosenChannel(client) ?? (client.hasEmail ? 'email' : 'share');
