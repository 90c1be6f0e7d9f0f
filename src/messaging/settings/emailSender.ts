import { t, type TextKey } from '@/i18n/messages';
import type { MailboxKind } from '../../../supabase/functions/_shared/mail/mailboxWire';
import { HIDDEN_STATUS, type MailboxSenderStatus } from './mailboxSender';

/** What the settings show as the sender of e-mails to clients: the owner's own mailbox, or us ("tavrel"). */
export type EmailSenderView =
  | 'hidden'
  | 'tavrel'
  | 'gmail'
  | 'reconnect'
  | 'microsoft'
  | 'microsoft_reconnect';

export function emailSenderView(
  gmail: MailboxSenderStatus,
  isOwner: boolean,
  microsoft = HIDDEN_STATUS,
): EmailSenderView {
  if (!isOwner || !(gmail.available || microsoft.available)) return 'hidden';
  if (gmail.available && gmail.connected) return gmail.status === 'needs_reconnect' ? 'reconnect' : 'gmail';
  if (!microsoft.available || !microsoft.connected) return 'tavrel';
  return microsoft.status === 'needs_reconnect' ? 'microsoft_reconnect' : 'microsoft';
}

type SenderTexts = Record<
  | 'offerTitle'
  | 'offerLine'
  | 'title'
  | 'line'
  | 'reconnectLine'
  | 'connected'
  | 'failed'
  | 'disconnectTitle'
  | 'disconnectBody'
  | 'disconnected',
  TextKey
> & { reasons: Record<string, TextKey> };

const REASONS = {
  expired: 'settings.emailSenderExpired',
  not_owner: 'settings.emailSenderNotOwner',
} as const;

export const SENDER_TEXTS: Record<MailboxKind, SenderTexts> = {
  gmail: {
    offerTitle: 'settings.emailSenderTitle',
    offerLine: 'settings.emailSenderTavrelLine',
    title: 'settings.emailSenderFromGmail',
    line: 'settings.emailSenderGmailLine',
    reconnectLine: 'settings.emailSenderReconnectLine',
    connected: 'settings.emailSenderConnected',
    failed: 'settings.emailSenderFailed',
    reasons: { ...REASONS, scope_missing: 'settings.emailSenderScopeMissing' },
    disconnectTitle: 'settings.emailSenderDisconnectTitle',
    disconnectBody: 'settings.emailSenderDisconnectBody',
    disconnected: 'settings.emailSenderDisconnected',
  },
  microsoft: {
    offerTitle: 'settings.emailSenderMicrosoftTitle',
    offerLine: 'settings.emailSenderMicrosoftTavrelLine',
    title: 'settings.emailSenderFromMicrosoft',
    line: 'settings.emailSenderMicrosoftLine',
    reconnectLine: 'settings.emailSenderMicrosoftReconnectLine',
    connected: 'settings.emailSenderMicrosoftConnected',
    failed: 'settings.emailSenderMicrosoftFailed',
    reasons: {
      ...REASONS,
      scope_missing: 'settings.emailSenderMicrosoftScopeMissing',
      admin_consent: 'settings.emailSenderMicrosoftAdmin',
    },
    disconnectTitle: 'settings.emailSenderMicrosoftDisconnectTitle',
    disconnectBody: 'settings.emailSenderMicrosoftDisconnectBody',
    disconnected: 'settings.emailSenderMicrosoftDisconnected',
  },
};

type Statuses = Record<MailboxKind, MailboxSenderStatus>;

interface SenderAction {
  does: 'connect' | 'disconnect';
  kind: MailboxKind;
  label: TextKey;
}

interface SenderRow {
  title: string;
  line: string;
  /** `line` says what is wrong. */
  isWarning?: boolean;
  actions: SenderAction[];
}

const connecting = (kind: MailboxKind, label: TextKey): SenderAction => ({ does: 'connect', kind, label });

export function emailSenderRow(view: Exclude<EmailSenderView, 'hidden'>, statuses: Statuses): SenderRow {
  if (view === 'tavrel') return offerRow(statuses);
  const kind = view === 'gmail' || view === 'reconnect' ? 'gmail' : 'microsoft';
  const isWarning = view === 'reconnect' || view === 'microsoft_reconnect';
  const texts = SENDER_TEXTS[kind];
  return {
    title: t(texts.title, { email: statuses[kind].email ?? '' }),
    line: t(isWarning ? texts.reconnectLine : texts.line),
    isWarning,
    actions: [
      ...(isWarning ? [connecting(kind, 'settings.emailSenderReconnect')] : []),
      { does: 'disconnect', kind, label: 'settings.emailSenderDisconnect' },
    ],
  };
}

function offerRow({ gmail, microsoft }: Statuses): SenderRow {
  if (gmail.available && microsoft.available) {
    return {
      title: t('settings.emailSenderMailboxTitle'),
      line: t('settings.emailSenderMailboxTavrelLine'),
      actions: [
        connecting('gmail', 'settings.emailSenderConnectGmail'),
        connecting('microsoft', 'settings.emailSenderConnectMicrosoft'),
      ],
    };
  }
  const kind = gmail.available ? 'gmail' : 'microsoft';
  const { offerTitle, offerLine } = SENDER_TEXTS[kind];
  return {
    title: t(offerTitle),
    line: t(offerLine),
    actions: [connecting(kind, 'settings.emailSenderConnect')],
  };
}
