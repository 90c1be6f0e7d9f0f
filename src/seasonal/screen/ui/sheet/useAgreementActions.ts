import { useState } from 'react';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { getBusinessToday } from '@/core/businessDay';
import { confirmDialog, longToast, toastError, toastSuccess } from '@/core/dialogs';
import { logger } from '@/core/logging/logger';
import { t, type TextKey } from '@/i18n/messages';
import { confirmResendNewDate } from '@/payments/quotes/quoteDialogs';
import { tellRedated } from '@/payments/quotes/sendQuoteByEmail';
import { prepareQuote } from '@/invoicing/quotes/prepareQuote';
import { planRedate, redateQuote } from '@/invoicing/quotes/validityData';
import { confirmEndSeason } from '@/jobs/series/endSeason';
import {
  emailOffer,
  endAgreement,
  goesToPhoneOnly,
  type OfferActionResult,
  redateOffer,
  textOffer,
  withdrawOffer,
} from '../../offerActions';
import type { SheetProps } from '../SeasonalSheet';
import { nameInTexts } from '../stages';
import type { OfferValidity } from './useOfferValidity';

export type AgreementAction = 'end' | 'withdraw' | 'send' | 'redate';

/** The actions that change an agreement. Each asks for confirmation if needed, and shows its result. */
export function useAgreementActions({
  agreement,
  validity,
  onChanged,
  onClose,
}: Pick<SheetProps, 'agreement' | 'onChanged' | 'onClose'> & { validity: OfferValidity }) {
  const [running, setRunning] = useState<AgreementAction | null>(null);
  const { planId, quoteId, stage, startDate } = agreement;
  const name = nameInTexts(agreement);

  async function carryOut(
    action: AgreementAction,
    answer: Promise<OfferActionResult>,
    doneText: string,
  ): Promise<boolean> {
    setRunning(action);
    const result = await answer;
    if (!result.ok) {
      tellRefusal(result.messageKey);
      // The client has accepted meanwhile: only an accepted season can be ended, as the refusal advises.
      if (result.messageKey === 'seasonals.withdrawRefused') onChanged();
      return false;
    }
    logger.logEvent('seasonal_action', { action, stage });
    toastSuccess(doneText);
    onChanged();
    return true;
  }

  const actions: Record<AgreementAction, () => Promise<void>> = {
    async end() {
      const summary = planId && (await confirmEndSeason(planId, name));
      if (!summary) return;
      if (await carryOut('end', endAgreement(planId, summary), t('seasonals.ended'))) onClose();
    },

    async withdraw() {
      const isSure = await confirmDialog({
        title: t('seasonals.withdrawTitle'),
        message: t('seasonals.withdrawBody', { name }),
        confirmText: t('seasonals.withdrawConfirm'),
        cancelText: t('seasonals.keepIt'),
        destructive: true,
      });
      if (!isSure || !quoteId) return;
      if (await carryOut('withdraw', withdrawOffer(quoteId), t('seasonals.withdrawn'))) onClose();
    },

    async send() {
      // Clients can't accept an offer whose first day has passed.
      if (startDate < getBusinessToday()) return toastError(t('quickAdd.seasonalStartPassed'));
      if (!quoteId) return;
      setRunning('send');
      if (!(await prepareQuote(quoteId))) return;
      if (goesToPhoneOnly(agreement)) await carryOut('send', textOffer(agreement), t('phase6.textPrepared'));
      else await carryOut('send', emailOffer(quoteId), t('seasonals.emailed', { name }));
    },

    async redate() {
      if (!quoteId) return;
      setRunning('redate');
      if (!(await prepareQuote(quoteId))) return;
      const plan = await planRedate({ valid_days: validity.validDays });
      if (goesToPhoneOnly(agreement)) {
        if (!(await redateQuote(quoteId, {}, null, plan))) return toastError(t('quoteExpiry.redateFailed'));
        validity.setNewLastDay(plan.until);
        await carryOut('redate', textOffer(agreement), t('phase6.textPrepared'));
        return;
      }
      if (!(await confirmResendNewDate(quoteId, plan.until, name))) return;
      const result = await redateOffer(quoteId, validity.validDays, plan);
      if (!result.ok) return toastError(t(result.messageKey));
      const { until, sent, unconfirmed, waiting } = result.value;
      validity.setNewLastDay(until);
      logger.logEvent('seasonal_action', { action: 'redate', stage });
      tellRedated(until, sent ? 'sent' : waiting ? 'waiting' : unconfirmed ? 'unconfirmed' : 'failed');
      onChanged();
    },
  };

  const run = useOneAtATime(async (action: AgreementAction) => {
    try {
      await actions[action]();
    } finally {
      setRunning(null);
    }
  });
  return { running, run };
}

/** An e-mail that may have been or will be sent is no failure. */
function tellRefusal(messageKey: TextKey): void {
  if (['quotes.resendUnconfirmed', 'invoices.emailWaits'].includes(messageKey)) longToast(t(messageKey));
  else toastError(t(messageKey));
}
