// What the app and the functions `gmail-sender` and `microsoft-sender` tell each other. Both take the action as a
// path after their name, such as "gmail-sender/status".

export type MailboxKind = 'gmail' | 'microsoft';

/**
 * Where the provider's pages lead in the end, with `reason`, and with `result` if that is "confirm". Asked from our
 * site, /init leads to the site's own return page instead, with the same query.
 */
export const MAILBOX_RETURN_LINKS: Record<MailboxKind, string> = {
  gmail: 'tavrel://gmail-return',
  microsoft: 'tavrel://microsoft-return',
};

/** "denied": the owner refused at the provider. */
export type MailboxReturnReason = 'confirm' | 'denied' | 'admin_consent' | 'expired' | 'failed';

/** Comes with status 200, or 500 with "internal_error". */
export interface MailboxRefused {
  success: false;
  code:
    | 'not_signed_in'
    /** Of /status, for crew. */
    | 'not_staff'
    /** Of the other actions, for all but the owner. */
    | 'not_owner'
    /** This kind of mailbox isn't offered. */
    | 'unavailable'
    /** The `result` is older than 10 minutes, was used, or belongs to somebody else's attempt. */
    | 'expired'
    /** The owner didn't allow us to send. */
    | 'scope_missing'
    | 'provider_failed'
    | 'invalid_request'
    | 'internal_error';
}

/** For staff. "needs_reconnect": the provider no longer lets us send. */
export type MailboxStatusAnswer =
  | {
      success: true;
      available: boolean;
      connected: boolean;
      email: string | null;
      status: 'active' | 'needs_reconnect' | null;
      lastUsedAt: string | null;
    }
  | MailboxRefused;

/** `url` is the provider's consent page. */
export type MailboxInitAnswer = { success: true; url: string } | MailboxRefused;

export interface MailboxCompleteRequest {
  /** As the return link brought it. */
  result: string;
}
export type MailboxCompleteAnswer = { success: true; email: string } | MailboxRefused;

export type MailboxDisconnectAnswer = { success: true } | MailboxRefused;
