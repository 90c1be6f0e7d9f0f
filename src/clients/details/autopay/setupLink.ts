import { humanizeDbError } from '@/core/dbErrors';
import { longToast, toast, toastError, toastSuccess } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { StatusTracker } from '@/core/logging/status';
import { messageOf, functionRefusalOf } from '@/core/net';
import { t } from '@/i18n/messages';
import { firstNameOf } from '@/i18n/names';
import { openSMS } from '@/messaging/handOff';
import { composeMessage } from '@/messaging/templates/store';
import { autopayCardLine, clientTextWord } from '@/messaging/templates/words';
import { shareText } from '@/platform/share';
import { isAllowedLimit } from '../../../../supabase/functions/_shared/billing/autopayLimit';
import type { SavedClient } from '../../types';
import { requestSetupEmail, requestSetupLink } from '../../autopayData';
import { markLinkSent } from './linkMarks';

export type SetupChannel = 'sms' | 'email' | 'both';
type Recipient = Pick<SavedClient, 'id' | 'name' | 'phone' | 'email' | 'use_whatsapp'>;

interface SetupLink {
  url: string;
  /** For a client who would rather save a card than a bank account. */
  cardUrl?: string;
}

const STATUS = 'setup_link_sending';

/** Sends the client a new link to set up AutoPay. Proposes `limit` as the most for one charge. Never throws. */
export async function sendSetupLink(
  client: Recipient,
  channel: SetupChannel = 'sms',
  limit?: number | null,
  businessName?: string | null,
): Promise<void> {
  StatusTracker.setStatus(STATUS, 'sending', { extra: { clientId: client.id } });
  try {
    const link = await makeLink(client.id, limit);
    if (!link) return;
    if (channel !== 'sms' && client.email) {
      const email = await emailLink(client.id, link);
      if (!email) return;
      if (email === 'waiting') toast(t('invoices.emailWaits'));
      else if (channel === 'email') toastSuccess(t('client.setupEmailSent', { email: client.email }));
    }
    if (channel === 'email') return;

    const invitation = await inviteMessage(client, link, businessName);
    if (client.phone) await openSMS(client.phone, invitation, link.url, !!client.use_whatsapp);
    else if (channel === 'sms') await share(invitation);
  } catch (failure) {
    StatusTracker.setStatus(STATUS, 'error', { cause: { category: 'error', detail: messageOf(failure) } });
    toastError(humanizeDbError(failure, t('client.setupFailed')));
  }
}

async function inviteMessage(
  client: Recipient,
  { url, cardUrl }: SetupLink,
  businessName?: string | null,
): Promise<string> {
  const invitation = await composeMessage('autopay_setup', {
    client_first_name: firstNameOf(client.name),
    business_name: businessName || clientTextWord('fallbackProvider'),
    link: url,
  });
  return cardUrl ? `${invitation}\n${autopayCardLine(cardUrl)}` : invitation;
}

/** Null if a link was already requested in the last minutes; the user is told so. */
async function makeLink(clientId: string, limit?: number | null): Promise<SetupLink | null> {
  const isOffered = typeof limit === 'number' && isAllowedLimit(limit);
  const answer = await requestSetupLink({ clientId, ...(isOffered && { autoPayLimit: limit }) }).catch(
    (failure: unknown) => {
      logger.logError('setup_link_error', undefined, messageOf(failure));
      throw failure;
    },
  );
  if (answer.code === 'rate_limit') {
    await markLinkSent(clientId);
    StatusTracker.setStatus(STATUS, 'rate_limited');
    toast(humanizeDbError(answer.error, t('client.setupLinkRateLimited')));
    return null;
  }
  if (answer.success === false) throw new Error(answer.error || t('settings.unknownError'));
  if (answer.shortLinkFailed) {
    const reason = humanizeDbError(answer.error, t('common.dbErrFallbackGeneric'));
    toast(t('client.shortLinkFailed', { reason }));
  }
  if (!answer.url) throw new Error(t('client.setupLinkNoUrl'));

  await markLinkSent(clientId);
  StatusTracker.setStatus(STATUS, 'success');
  logger.logEvent('autopay_setup_sent', { clientId });
  return { url: answer.url, cardUrl: answer.cardUrl };
}

/** Null if the e-mail failed, or may have failed; the user is told so. */
async function emailLink(clientId: string, { url, cardUrl }: SetupLink): Promise<'sent' | 'waiting' | null> {
  try {
    return (await requestSetupEmail({ clientId, setupUrl: url, cardUrl })) ? 'waiting' : 'sent';
  } catch (failure) {
    const refusal = functionRefusalOf(failure);
    if (!refusal || refusal.code === 'email_unconfirmed') longToast(t('client.setupEmailUnconfirmed'));
    else toastError(humanizeDbError(refusal, t('client.setupEmailFailed')));
    return null;
  }
}

async function share(invitation: string): Promise<void> {
  const outcome = await shareText(invitation, { title: t('client.setupAutopayShareTitle') });
  if (outcome === 'copied') toast(t('common.copied'));
}
