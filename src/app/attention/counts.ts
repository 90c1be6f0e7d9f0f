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

type Count = keyof NeedsYouCounts;

/** Who may see each count. */
const VIEWERS: Record<Count, 'all' | 'staff' | 'finances' | 'owner' | 'bank'> = {
  notDone: 'all',
  toInvoice: 'staff',
  owed: 'finances',
  declined: 'finances',
  quotes: 'staff',
  seasonal: 'finances',
  bank: 'bank',
  bankBroken: 'bank',
  bankUnknown: 'bank',
  setup: 'owner',
  payout: 'owner',
  bounced: 'staff',
  bouncedUnknown: 'staff',
  noticesLost: 'staff',
  offlineNotes: 'staff',
  updates: 'all',
  hoursRequests: 'owner',
  smsReplies: 'staff',
  smsFailed: 'staff',
  visitsGone: 'owner',
  strayPayments: 'owner',
};

const countsOf = (valueOf: (count: Count) => number): NeedsYouCounts =>
  Object.fromEntries(Object.keys(VIEWERS).map((count) => [count, valueOf(count as Count)])) as Record<
    Count,
    number
  >;

export const NO_COUNTS = countsOf(() => 0);

/** The member's rights on which the counts depend. */
export interface Rights {
  isCrew: boolean;
  isOwner: boolean;
  seesFinances: boolean;
  hasBankFeed: boolean;
}

/** Hides counts that the member may no longer see. */
export function visibleCounts(
  counts: NeedsYouCounts,
  { isCrew, isOwner, seesFinances, hasBankFeed }: Rights,
): NeedsYouCounts {
  const sees = {
    all: true,
    staff: !isCrew,
    finances: seesFinances,
    owner: isOwner,
    bank: isOwner && seesFinances && hasBankFeed,
  };
  return countsOf((count) => (sees[VIEWERS[count]] ? counts[count] : 0));
}

/** `owed` includes the declined invoices, and updates need no action. */
export function totalOf({ declined: _declined, updates: _updates, ...counts }: NeedsYouCounts): number {
  return Object.values(counts).reduce((total, count) => total + count, 0);
}
