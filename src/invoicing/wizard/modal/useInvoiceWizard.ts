import { useLayoutEffect, useRef, useState } from 'react';
import { runWithZeroQuoteConfirmation } from '../../quotes/zeroQuote';
import { PROPERTY_BILLING_ENABLED } from '@/clients/properties/billingSwitch';
import { sendAfterRememberingProperty } from '@/clients/properties/propertyBilling';
import { toastError } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { saveClientInvoiceDelivery } from '../../channelData';
import { isSendChannel, type SendChannel } from '../../sendChannels';
import type { DeliveryMode } from '../../types';
import type { ChargeHold } from '../engine/types';
import { useInvoiceWizardState } from '../engine/useInvoiceWizardState';
import { useResettingState } from '../engine/useResettingState';
import { useQuoteValidity } from '../useQuoteValidity';
import type { InvoiceWizardProps } from './types';
import { useCardPaymentsSetup } from './useCardPaymentsSetup';
import { useFreshProfile } from './useFreshProfile';
import { usePaymentDetails } from './usePaymentDetails';

/** What the user has picked about sending this job's document. */
interface Picks {
  channel: SendChannel | 'charge' | null;
  /** The channel is to be saved for the client. */
  remember: boolean;
  sheetOpen: boolean;
  /** A charge above the usual AutoPay limit, which waits for the user's answer. */
  highCharge: { limit: number; total: number } | null;
}

const NO_PICKS: Picks = { channel: null, remember: false, sheetOpen: false, highCharge: null };

export type InvoiceWizard = ReturnType<typeof useInvoiceWizard>;

/** The wizard's state, and what connects its steps to the rest of the app. */
export function useInvoiceWizard(props: InvoiceWizardProps) {
  const { visible, job, mode = 'send', isQuote = false, onClose, onNavigateToClient } = props;
  const { profile, setProfile, isOwner, setupPanel } = useFreshProfile(visible, onClose);
  const payment = usePaymentDetails(isQuote || job?.invoice_id ? null : profile, isOwner());
  const cardSetup = useCardPaymentsSetup(profile, setProfile);
  const validity = useQuoteValidity(visible, isQuote, job?.invoice_id);
  const [picks, pick] = useResettingState(job?.id ?? '', NO_PICKS);

  const state = useInvoiceWizardState({
    ...props,
    visible: visible && !!profile,
    profile,
    mode,
    hasUnsavedExtras: payment.isBankEdited,
  });
  const activeJob = state.activeJob ?? job;
  const client = activeJob?.clients;
  const canCharge = state.canCharge && !isQuote;

  const [isReviewSeen, setIsReviewSeen] = useState(false);
  if (state.step === 'review' && !isReviewSeen) setIsReviewSeen(true);

  /** Null once the wizard has closed. */
  const onScreen = useRef<typeof state>(null);
  useLayoutEffect(() => {
    onScreen.current = visible ? state : null;
    return () => void (onScreen.current = null);
  });

  async function send(delivery: DeliveryMode, remember?: boolean): Promise<ChargeHold | null> {
    if (!(await payment.prepareSend(delivery))) return null;
    if (!remember || !client || !isSendChannel(delivery)) return startRun(delivery);
    const propertyId = PROPERTY_BILLING_ENABLED && activeJob?.property_id;
    if (!propertyId) {
      // If this fails, it is logged, and the invoice is still sent.
      await saveClientInvoiceDelivery(client.id, delivery);
      return startRun(delivery);
    }
    const sent = await sendAfterRememberingProperty(propertyId, client.id, delivery, () =>
      startRun(delivery),
    );
    if (sent.ok) return sent.result;
    toastError(t('phase5b.rememberFailed'));
    return null;
  }

  async function startRun(delivery: DeliveryMode): Promise<ChargeHold | null> {
    // While the settings were being saved, the user may have closed the wizard or begun to type a new price.
    const now = onScreen.current;
    if (now?.lines !== state.lines || now.invoiceNote !== state.invoiceNote) return null;
    const hold = await state.handleDeliverySelect(delivery, { quoteValidity: validity.columns() });
    if (hold?.whaleCheck) {
      pick({ highCharge: { limit: hold.limit ?? 0, total: hold.total ?? 0 } });
      state.setStep('delivery');
    }
    return hold;
  }

  /** Saves edited payment details first, as they belong to the business, not to this invoice. */
  async function leaveForClient(goTo: () => void): Promise<void> {
    if (await payment.save()) await state.closeForNavigation(goTo);
  }

  const close = () => (profile ? void state.handleClose() : onClose());

  return {
    props,
    state,
    mode: state.mode,
    isQuote,
    /** Null until it is read. Until then, `state` isn't valid. */
    profile,
    setupPanel,
    activeJob,
    client,
    canCharge,
    isReviewSeen,
    payment,
    cardSetup,
    validity: validity.validity,
    picks,
    pick,
    choice: picks.channel ?? (mode === 'charge' && canCharge ? 'charge' : state.defaultChannel),
    sendFromReview: (delivery: DeliveryMode, options?: { remember?: boolean }) =>
      runWithZeroQuoteConfirmation(isQuote, state.financials.total, profile?.country, () =>
        send(delivery, options?.remember),
      ),
    openClient:
      onNavigateToClient && ((clientId: string) => leaveForClient(() => onNavigateToClient(clientId))),
    close,
    /** For the phone's or browser's back button. */
    requestClose: () => (picks.sheetOpen ? pick({ sheetOpen: false }) : close()),
  };
}
