import type { Temporal } from 'temporal-polyfill';
import type { OwnWordsSent } from './bulkEmail';
import type { SendRefusal } from './sendLater';

// The notify wizard's lists, and the outcome of a send.

export interface NotifyVisit {
  jobId: string;
  clientId: string;
  name: string;
  date: string;
  address: string | null;
  /** "HH:MM". */
  eta: string | null;
  /** The time is agreed, not estimated. */
  etaExact: boolean;
  service: string;
  runOrder: number;
  email: string | null;
  phone: string | null;
  useWhatsapp: boolean;
  /** The client's e-mail address isn't used for this property, or that is unknown. The wizard then sends no e-mail. */
  siteEmail: boolean;
  isUnsubscribed: boolean;
  confirmedAt: string | null;
  emailStatus: string | null;
}

export interface NotifyClient {
  clientId: string;
  name: string;
  address: string | null;
  email: string | null;
  phone: string | null;
  useWhatsapp: boolean;
  /** Even if true, the client still gets notices of visits by e-mail. */
  isUnsubscribed: boolean;
  nextVisit: string | null;
}

export interface DayGroup {
  date: string;
  rows: NotifyVisit[];
}

/** `at` is null for a message that is sent at once. */
export type VisitPlan = { jobId: string } & (
  | { at: Temporal.ZonedDateTime | null }
  | { refused: SendRefusal }
);

/** `missing` lists the names of those who aren't reached. A client with two visits can be listed twice. */
export interface Reach {
  reached: number;
  missing: string[];
}

export type MessageKind = 'booking' | 'reschedule' | 'dayBefore' | 'own';
export type SortOrder = 'chronological' | 'az';
export type Channel = 'sms' | 'email' | 'both';
export type NotifyStep = 'who' | 'what' | 'when' | 'how' | 'review';

export interface NotifyOutcome {
  textsSent: number;
  textsScheduled: number;
  /** Waiting for the hours in which texting is allowed. */
  textsHeld: number;
  /** Waiting for credits. */
  textsWaiting: number;
  /** Waiting, as a new business has a daily limit. */
  textsNextDay: number;
  /** The counts by reason, including visits that the chosen time rules out. */
  textsRefused: Map<string, number>;
  emailsQueued: number;
  /** The queued e-mails that wait for their time. */
  emailsScheduled: number;
  /** The queued e-mails that wait, as a new business has a daily limit. */
  emailsWaiting: number;
  emailsNotQueued: number;
  /** The request failed, but these may have been queued. */
  emailsUnknown: number;
  emailsWentNow: boolean;
  emailsBadTime: boolean;
  /** For e-mails in the user's own words. */
  ownWords: OwnWordsSent | null;
}

/** A text that the user sends from their phone. */
export interface PhoneText {
  clientId: string;
  name: string;
  phone: string;
  text: string;
  whatsapp: boolean;
}
