export interface NeedsYouCounts {
  /** Jobs of the last days that are still to be finished. */
  notDone: number;
  /** Finished jobs to invoice, and draft invoices without a job. */
  toInvoice: number;
  /** Owed invoices and jobs, including those whose payment was declined. */
  owed: number;
  declined: number;
  /** Accepted quotes without a job. */
  quotes: number;
  /** Seasonal agreements to book, or with an overdue bill. */
  seasonal: number;
  /** Bank payments that were reversed, or for which the owner must say which invoice they paid. */
  bank: number;
  /** 1 while a bank connection is broken. */
  bankBroken: number;
  /** 1 while the bank payments can't be counted. */
  bankUnknown: number;
  /** 1 to remind the owner to set up payments. */
  setup: number;
  /** 1 while money waits to be paid out by hand. */
  payout: number;
  /** Sent invoices that did not reach their client. */
  bounced: number;
  /** 1 while `bounced` can't be counted. */
  bouncedUnknown: number;
  /** Coming visits whose notice did not arrive. */
  noticesLost: number;
  /** Notes taken in the field that haven't been turned into jobs yet. */
  offlineNotes: number;
  /** Unread notes on what is new in the app. */
  updates: number;
  /** The crew's requests to correct their hours. */
  hoursRequests: number;
  /** Unread texts from clients. */
  smsReplies: number;
  /** Texts to clients that failed, or wait for credits or the next day. */
  smsFailed: number;
  /** Dropped visits that had something of their own, such as a note. */
  visitsGone: number;
  /** Online payments that fit no invoice. */
  strayPayments: number;
}

export const NO_COUNTS: NeedsYouCounts = {
  notDone: 0,
  toInvoice: 0,
  owed: 0,
  declined: 0,
  quotes: 0,
  seasonal: 0,
  bank: 0,
  bankBroken: 0,
  bankUnknown: 0,
  setup: 0,
  payout: 0,
  bounced: 0,
  bouncedUnknown: 0,
  noticesLost: 0,
  offlineNotes: 0,
  updates: 0,
  hoursRequests: 0,
  smsReplies: 0,
  smsFailed: 0,
  visitsGone: 0,
  strayPayments: 0,
};

/** The member's rights on which the counts depend. */
export interface Rights {
  isCrew: boolean;
  isOwner: boolean;
  seesFinances: boolean;
  hasBankFeed: boolean;
}

type Count = keyof NeedsYouCounts;

const STAFF: Count[] = [
  'toInvoice',
  'quotes',
  'bounced',
  'bouncedUnknown',
  'noticesLost',
  'offlineNotes',
  'smsReplies',
  'smsFailed',
];
const FINANCES: Count[] = ['owed', 'declined', 'seasonal'];
const OWNER: Count[] = ['setup', 'payout', 'hoursRequests', 'visitsGone', 'strayPayments'];
const BANK: Count[] = ['bank', 'bankBroken', 'bankUnknown'];

/** Hides counts that the member may no longer see. */
export function visibleCounts(
  counts: NeedsYouCounts,
  { isCrew, isOwner, seesFinances, hasBankFeed }: Rights,
): NeedsYouCounts {
  const hidden = [
    ...(isCrew ? STAFF : []),
    ...(seesFinances ? [] : FINANCES),
    ...(isOwner ? [] : OWNER),
    ...(isOwner && seesFinances && hasBankFeed ? [] : BANK),
  ];
  const visible = { ...NO_COUNTS };
  for (const count of Object.keys(visible) as Count[]) {
    if (!hidden.includes(count)) visible[count] = counts[count];
  }
  return visible;
}

/** `owed` includes the declined invoices, and updates need no action. */
export function totalOf({ declined: _declined, updates: _updates, ...counts }: NeedsYouCounts): number {
  return Object.values(counts).reduce((total, count) => total + count, 0);
}
