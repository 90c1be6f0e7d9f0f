import { Button } from '@/app/ui/Button';
import { toastError, toastSuccess } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { copyText } from '@/platform/clipboard';
import { links } from '@/platform/links';
import { goBackFromDelivery } from '../moves';
import { handleQuoteDelivery } from '../quote/delivery';
import { sendQuoteNow, startSiteVisit } from '../quote/visitChoice';
import { StepQuoteDelivery } from '../steps/quote/StepQuoteDelivery';
import { StepQuoteVisitChoice } from '../steps/quote/StepQuoteVisitChoice';
import { useWizardState } from '../store';
import type { Wizard } from '../types';
import { StepMessage } from '@/app/ui/StepMessage';
import { billingEmailOf } from '../../../supabase/functions/_shared/documents/records';

export function VisitChoiceScreen({ w }: { w: Wizard }) {
  const { siteVisitMinutes, siteVisitBusy, createdQuote } = useWizardState(w);
  return (
    <StepQuoteVisitChoice
      minutes={siteVisitMinutes}
      setMinutes={(minutes) => w.store.set({ siteVisitMinutes: minutes })}
      busy={siteVisitBusy}
      onBookVisit={() => startSiteVisit(w)}
      onSendNow={() => sendQuoteNow(w)}
      // No way back once the draft is saved: it wouldn't have the later changes.
      onBack={createdQuote ? undefined : () => w.store.set({ quoteStage: null, step: 'service' })}
    />
  );
}

export function VisitBookedScreen({ w }: { w: Wizard }) {
  const when = useWizardState(w).siteVisitDone?.when ?? '';
  return (
    <StepMessage
      kind="done"
      title={t('siteVisit.doneTitle')}
      text={t('siteVisit.doneBody', { when, section: t('quotes.notSent') })}
    >
      <Button label={t('common.done')} onPress={() => w.props.onSuccess()} />
    </StepMessage>
  );
}

export function DeliveryScreen({ w }: { w: Wizard }) {
  const { client, quoteValidity } = useWizardState(w);
  return (
    <StepQuoteDelivery
      clientEmail={billingEmailOf(client)}
      clientPhone={client?.phone}
      validity={{ value: quoteValidity, onChange: (choice) => w.store.set({ quoteValidity: choice }) }}
      onSelect={(method) => handleQuoteDelivery(w, method)}
      onBack={() => goBackFromDelivery(w)}
    />
  );
}

export const ProcessingScreen = ({ w }: { w: Wizard }) => (
  <StepMessage kind="working" text={useWizardState(w).quoteStatusText} />
);

export function QuoteDoneScreen({ w }: { w: Wizard }) {
  const { pdfUrl: link, sending } = useWizardState(w).quoteResult ?? {};
  const copy = (url: string) =>
    copyText(url).then(
      () => toastSuccess(t('invoiceWizard.linkCopied')),
      () => toastError(t('invoiceWizard.couldNotCopyLink')),
    );
  return (
    <StepMessage kind="done" {...outcomeOf(w)}>
      {link && sending === 'texting' ? (
        <Button
          variant="quiet"
          icon="copy-outline"
          label={t('invoiceWizard.copyDocLink', { noun: nounOf(w) })}
          onPress={() => void copy(link)}
        />
      ) : null}
      {link ? (
        <Button
          variant="quiet"
          icon="eye-outline"
          label={t('quickAdd.viewQuote')}
          onPress={() => links.open(link).catch(() => {})}
        />
      ) : null}
      <Button label={t('common.done')} onPress={() => w.props.onSuccess()} />
    </StepMessage>
  );
}

const nounOf = (w: Wizard) => t(w.props.seasonalMode ? 'term.seasonal' : 'term.quote');

function outcomeOf(w: Wizard): { title: string; text: string } {
  const { quoteResult, serviceName: service, client } = w.store.get();
  const { seasonalMode } = w.props;
  const saved = t(seasonalMode ? 'seasonals.savedDoneTitle' : 'quickAdd.quoteSaved');
  if (!quoteResult?.sending) {
    const download = quoteResult?.downloaded ? t('quickAdd.quoteDownloaded') : '';
    return { title: saved, text: t('quickAdd.quoteDraftDetail', { service, download }) };
  }
  if (quoteResult.sending === 'waiting') return { title: saved, text: t('invoices.emailWaits') };
  if (quoteResult.sending === 'texting')
    return { title: saved, text: t('invoiceWizard.nounTextReady', { noun: nounOf(w) }) };
  const name = client?.name || t('term.client');
  return seasonalMode
    ? { title: t('seasonals.sentDoneTitle'), text: t('seasonals.sentDoneBody', { name }) }
    : { title: t('quickAdd.quoteSent'), text: t('quickAdd.quoteSentDetail', { service, name }) };
}
