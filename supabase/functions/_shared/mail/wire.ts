// What the app and the functions that mail a client tell each other.

const MAIL_REFUSALS = {
  invoice_not_found: 'That invoice no longer exists.',
  invoice_closed: "This was voided, so it can't be sent.",
  missing_client_email: 'This client has no email address.',
  setup_link_unknown: "This AutoPay link wasn't made for this client, or has been used.",
  email_failed: "The email couldn't be sent. Check the client's address and try again.",
  email_unconfirmed: 'The email may have gone out. Check with the client before sending it again.',
} as const;

/** Comes with an error status. After "email_unconfirmed", the mail may have been sent. */
export interface MailRefused {
  success: false;
  code:
    | keyof typeof MAIL_REFUSALS
    | 'client_not_found'
    | 'not_signed_in'
    | 'not_staff'
    | 'invalid_request'
    | 'rate_limit'
    | 'internal_error';
  error?: string;
  /** With "email_failed": no more mails are taken at present, and nothing is wrong with this one. */
  isBusy?: boolean;
  /** With "email_unconfirmed": another try can't find out whether the mail was sent. */
  isFinal?: boolean;
}

export const mailRefused = (code: keyof typeof MAIL_REFUSALS): MailRefused => ({
  success: false,
  code,
  error: MAIL_REFUSALS[code],
});

export interface InvoiceEmailRequest {
  invoiceId: string;
}

/**
 * "throttled": an earlier call has sent the same mail in the last minute ("recent"), or may have sent it ("queued").
 * "waiting": the mail will be sent later, if it hasn't been sent yet.
 */
export type InvoiceEmailAnswer =
  | { success: true; code?: 'throttled'; reason?: 'recent' | 'queued' }
  | { success: true; code: 'waiting' }
  | MailRefused;

export interface SetupEmailRequest {
  clientId: string;
  setupUrl: string;
  cardUrl?: string;
}
export type SetupEmailAnswer = { success: true; code?: 'waiting' } | MailRefused;

/** Jobs or clients in one request. */
export const MOST_IN_BATCH = 500;
export const MOST_NOTE_LETTERS = 200;
export const MOST_MESSAGE_LETTERS = 5000;

/** For `batch-notify`: one booking e-mail for each visit. */
export interface BatchNotifyRequest {
  jobIds: string[];
  customNote?: string;
  isReschedule?: boolean;
  /** By job id, the day from which a visit was moved. */
  previousDates?: Record<string, string>;
  /** By job id, the visit's day as the caller knows it. A visit that is now on another day gets no notice. */
  days?: Record<string, string>;
  /** By job id, the arrival time as "HH:MM". Jobs of other batches may be included. */
  etas?: Record<string, string>;
  /** By job id, the instant at which the visit's notice is sent. Without one, the notice is sent immediately. */
  sendAfter?: Record<string, string>;
  /** Only returns the first visit's notice: nothing is queued. */
  preview?: boolean;
}

/** The `error` of a batch in which a `sendAfter` isn't allowed. Nothing was queued. */
export const BAD_SEND_TIME = 'bad_send_time';

export const RECENTLY_CONFIRMED = 'All jobs were recently confirmed';

/** `queued` leaves out visits that can't have a notice, and repeats of a notice that still waits or was just sent. */
export type BatchNotifyAnswer =
  | {
      success: true;
      queued: number;
      /** How many of `queued` wait for their time. */
      scheduled: number;
      /** How many of `queued` wait because a new business has reached today's limit. */
      waiting?: number;
      message?: typeof RECENTLY_CONFIRMED;
    }
  | MailRefused;

export interface BatchNotifyPreview {
  success: true;
  /** Null for a visit that can't have a notice. */
  preview: { subject: string; text: string } | null;
}

/** For `send-bulk-email`: the same plain text to each client. */
export interface BulkEmailRequest {
  clientIds: string[];
  message: string;
  /** For news such as a visit's new day. Clients with an open visit get it even if they have unsubscribed. */
  isAboutVisits?: boolean;
}

export interface BulkEmailOutcome {
  /** How many clients get the message, or have had it. */
  sent: number;
  /** The ids of those who have had the very same words within 12 hours, or will get them from an earlier request. */
  repeated: string[];
  /** The ids of those who don't get it: they have unsubscribed, or have no address. */
  leftOut: string[];
  /** How many of the mails have to wait, as the business may send only so many within 24 hours. */
  waiting: number;
  /** How many mails to the clients in `repeated` still wait. */
  waitingBefore: number;
  /** When the first waiting mail goes. Null if none waits, or if all wait only for a new business's daily limit. */
  goesOnAt: string | null;
  mostADay: number;
}

/**
 * American law asks for the sender's address in what a business writes to its clients in its own words. In other
 * countries the address stays out, as it is the owner's home.
 */
export function postalLineOf(
  business: { country?: string | null; home_address?: string | null },
  name: string,
): string | null {
  const address = business.country === 'US' && business.home_address?.trim();
  return address ? `${name}, ${address}` : null;
}

/**
 * "rate_limit": the business has reached its daily limit for messages about visits. For other messages, it means that
 * earlier ones already have to wait for more than ten days.
 */
export type BulkEmailAnswer = ({ success: true } & BulkEmailOutcome) | MailRefused;
