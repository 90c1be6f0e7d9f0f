import { useState } from 'react';
import type { Row } from '@/core/database';
import { toastError } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { useStripeOnboarding } from '../../cardSetup/useStripeOnboarding';
import { findCardKit } from '@/platform/cardKit';
import { fetchBusiness } from '@/core/business';

/**
 * Lets the owner set up card payments in the middle of an invoice. On a phone, the wizard is hidden meanwhile and keeps
 * its state.
 */
export function useCardPaymentsSetup(
  profile: Row<'profiles'> | null,
  setProfile: (row: Row<'profiles'>) => void,
) {
  const [isUnderWay, setIsUnderWay] = useState(false);
  const onboarding = useStripeOnboarding(() => void refreshStripeAfterSetup());

  async function refreshStripeAfterSetup(): Promise<void> {
    try {
      if (!profile) return;
      // Only these columns: the invoice's tax must not change while the user edits it.
      const { stripe_onboarded, stripe_account_id, online_payments_disabled } = await fetchBusiness(
        profile.id,
      );
      setProfile({ ...profile, stripe_onboarded, stripe_account_id, online_payments_disabled });
    } catch {
      toastError(t('settings.stripeConnectRetry'));
    } finally {
      setIsUnderWay(false);
    }
  }

  return {
    isUnderWay,
    addCardPayments: () => {
      if (findCardKit()) setIsUnderWay(true);
      // On the web, the processor's page opens in its own window, and the wizard stays open.
      else onboarding.startEmbeddedFlow();
    },
    /** The processor's form may be a system sheet, which can't open until the wizard's sheet has closed. */
    onWizardGone: () => {
      if (isUnderWay) onboarding.startEmbeddedFlow();
    },
    sheet: {
      visible: onboarding.embeddedVisible,
      onClose: onboarding.closeEmbedded,
      // Both handlers lead to the browser, while the wizard is shown again.
      onUnavailable(...reason: Parameters<typeof onboarding.embeddedUnavailable>) {
        onboarding.embeddedUnavailable(...reason);
        setIsUnderWay(false);
      },
      onLinkExisting() {
        onboarding.linkExistingFromEmbedded();
        setIsUnderWay(false);
      },
    },
  };
}
