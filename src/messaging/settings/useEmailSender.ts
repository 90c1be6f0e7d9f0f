import { useScreenLoad } from '@/app/useScreenLoad';
import { useBusy, useOneAtATime } from '@/app/ui/useOneAtATime';
import { confirmDialog, longToast, toastError, toastSuccess } from '@/core/dialogs';
import { isOwner } from '@/core/identity';
import { t } from '@/i18n/messages';
import type { MailboxKind } from '../../../supabase/functions/_shared/mail/mailboxWire';
import { emailSenderRow, emailSenderView, SENDER_TEXTS } from './emailSender';
import {
  connectGmail,
  connectMicrosoft,
  disconnectGmail,
  disconnectMicrosoft,
  HIDDEN_STATUS,
  loadGmailSender,
  loadMicrosoftSender,
} from './mailboxSender';

const CONNECT = { gmail: connectGmail, microsoft: connectMicrosoft };
const DISCONNECT = { gmail: disconnectGmail, microsoft: disconnectMicrosoft };

/** The owner's mailboxes. */
export function useEmailSender() {
  const isOwnMailbox = isOwner();
  const { data, reload } = useScreenLoad(
    async () => (isOwnMailbox ? Promise.all([loadGmailSender(), loadMicrosoftSender()]) : undefined),
    [isOwnMailbox],
  );
  const [isBusy, whileBusy] = useBusy();
  const [gmail, microsoft] = data ?? [HIDDEN_STATUS, HIDDEN_STATUS];

  const connect = (kind: MailboxKind) =>
    whileBusy(async () => {
      const texts = SENDER_TEXTS[kind];
      const outcome = await CONNECT[kind]();
      if (outcome.kind === 'connected') toastSuccess(t(texts.connected, { email: outcome.email ?? '' }));
      if (outcome.kind === 'error') toastError(t(texts.reasons[outcome.reason] ?? texts.failed));
      await reload();
    }).catch(() => {}); // mostly a blocked pop-up, which the browser shows to the user

  const disconnect = useOneAtATime(async (kind: MailboxKind) => {
    const texts = SENDER_TEXTS[kind];
    const isSure = await confirmDialog({
      title: t(texts.disconnectTitle),
      message: t(texts.disconnectBody),
      confirmText: t('settings.emailSenderDisconnect'),
      destructive: true,
    });
    if (!isSure) return;
    await whileBusy(async () => {
      if (await DISCONNECT[kind]()) longToast(t(texts.disconnected));
      else toastError(t(texts.failed));
      await reload();
    });
  });

  const view = emailSenderView(gmail, isOwnMailbox, microsoft);
  return {
    row: view === 'hidden' ? null : emailSenderRow(view, { gmail, microsoft }),
    isBusy,
    connect,
    disconnect,
  };
}
