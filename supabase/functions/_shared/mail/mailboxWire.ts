// What the app and the functions `gmail-sender` and `microsoft-sender` tell each other. Both take the action as a
// path after their name, such as "gmail-sender/status".

export type MailboxKind = 'gmail' | 'microsoft';

/**
 * The provider's pages lead back to these addresses, with a `reason`. If the reason is "confirm", there is also a
 * `result`. If our site called /init, they lead back to the site's own page, with the same query.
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
    /** /status refuses crew. */
    | 'not_staff'
    /** The other actions refuse all but the owner. */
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
  /** From the return link. */
  result: string;
}
export type MailboxCompleteAnswer = { success: true; email: string } | MailboxRefused;

export type MailboxDisconnectAnswer = { success: true } | MailboxRefused;
