import { useState } from 'react';
import { currentBusinessId } from '@/core/identity';
import { chooseDialog, toast, toastError } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import type { SavedClient } from '../../types';
import { fetchActiveAuthority, setAutopayPaused } from '../../autopayData';
import type { SetupChannel } from '../autopay/setupLink';
import type { ActionScope } from './types';

export function useAutopayActions(scope: ActionScope, openClientEditor: () => void) {
  const { clientId, client, userProfile, authority, updateAuthority } = scope;
  const businessId = currentBusinessId();
  const [autopayPauseBanner, setAutopayPauseBanner] = useState<string | null>(null);

  async function handleSendPaymentLink(): Promise<void> {
    if (!client) return;
    if (scope.linkSentRecently) {
      toast(t('client.refreshingStatus'));
      return scope.refetch();
    }
    const choice = await chooseChannel(client);
    if (choice === 'add_email') return openClientEditor();
    const limit = client.autopay_limit ?? authority.maxAmount ?? userProfile?.default_autopay_limit;
    if (choice) await scope.sendSetupLink(client, choice, limit, userProfile?.business_name);
  }

  /** Resumes AutoPay if `isPaused`, and pauses it otherwise. */
  async function handleTogglePause(isPaused: boolean): Promise<void> {
    const refusal = isPaused ? whyNotResumed(authority.pausedBy) : null;
    setAutopayPauseBanner(refusal);
    if (refusal) return;
    updateAuthority(!isPaused);
    const isSaved = await setAutopayPaused(businessId, clientId, !isPaused).catch(() => false);
    // Set again after a success: a load that ran during the write may have shown the old state.
    updateAuthority(isSaved ? !isPaused : isPaused);
    if (isSaved) return scope.refreshSeasons();
    // The client may have turned AutoPay off since the page was loaded.
    const stored = isPaused ? await fetchActiveAuthority(businessId, clientId).catch(() => null) : null;
    const laterRefusal = whyNotResumed(stored?.paused_by ?? null);
    if (!laterRefusal) return toastError(t('client.updatePauseFailed'));
    setAutopayPauseBanner(laterRefusal);
    await scope.refetch();
  }

  return { autopayPauseBanner, setAutopayPauseBanner, handleSendPaymentLink, handleTogglePause };
}

function whyNotResumed(pausedBy: string | null): string | null {
  if (pausedBy === 'card_swap') return t('client.cardSwapPausedBanner');
  if (pausedBy !== 'client') return null;
  return `${t('client.deactivatedByClientTitle')}\n${t('client.deactivatedByClientBody')}`;
}

async function chooseChannel({ email, phone }: SavedClient): Promise<SetupChannel | 'add_email' | undefined> {
  if (!email) {
    const chosen = await chooseDialog({
      title: t('client.missingEmailTitle'),
      message: t('client.missingEmailBody'),
      items: [{ label: t('client.addEmail') }, { label: t('client.continueCardOnly'), destructive: true }],
    });
    return (['add_email', 'sms'] as const)[chosen ?? -1];
  }
  if (!phone) return 'email';
  const chosen = await chooseDialog({
    title: t('client.sendSetupLinkTitle'),
    message: t('client.sendSetupLinkBody'),
    items: [{ label: t('quickAdd.sms') }, { label: t('quickAdd.email') }, { label: t('quickAdd.both') }],
  });
  return (['sms', 'email', 'both'] as const)[chosen ?? -1];
}
