import { createContext, type ReactNode, useContext } from 'react';

export interface NeedsYouCounts {
  /** Jobs of the last days that are still to be finished. */
  notDone: number;
  /** Finished jobs without an invoice. */
  toInvoice: number;
  /** Unpaid invoices, those whose payment was declined too. */
  owed: number;
  declined: number;
  /** Accepted quotes without a job. */
  quotes: number;
  /** Seasonal agreements to book, or with an overdue bill. */
  seasonal: number;
  /** Bank payments that ask for an answer, or were reversed. */
  bank: number;
  /** 1 while a bank connection is broken. */
  bankBroken: number;
  /** 1 while the bank payments can't be counted. */
  bankUnknown: number;
  /** 1 while the ways to get paid aren't set up. */
  setup: number;
  /** 1 while money waits to be paid out by hand. */
  payout: number;
  /** Invoices whose e-mail did not arrive. */
  bounced: number;
  /** 1 while they can't be counted. */
  bouncedUnknown: number;
  /** Notes taken in the field that aren't booked yet. */
  offlineNotes: number;
  /** Unread notes on what is new in the app. */
  updates: number;
  /** The crew's requests to correct their hours. */
  hoursRequests: number;
  /** Unread. */
  smsReplies: number;
  /** Texts to clients that did not arrive. */
  smsFailed: number;
}

export const NOTHING: NeedsYouCounts = {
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
  offlineNotes: 0,
  updates: 0,
  hoursRequests: 0,
  smsReplies: 0,
  smsFailed: 0,
};

interface NeedsYou {
  counts: NeedsYouCounts;
  total: number;
  /** Never fails. */
  refresh: () => Promise<void>;
}

const NeedsYouContext = createContext<NeedsYou>({ counts: NOTHING, total: 0, refresh: async () => {} });

export function NeedsYouProvider({ children }: { children: ReactNode }) {
  return children;
}

export const useNeedsYou = () => useContext(NeedsYouContext);
