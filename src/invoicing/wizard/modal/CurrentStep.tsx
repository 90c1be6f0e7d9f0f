import { useNavigation } from '@react-navigation/native';
import { StepDelivery } from '../../delivery/StepDelivery';
import { propertyInvoiceEmailForApp, propertyPhoneForApp } from '@/clients/properties/addressee';
import type { Row } from '@/core/database';
import { getCurrencySymbol } from '@/i18n/tax';
import { toPricedLine } from '@/invoicing/lines/linesToBook';
import { invoicePhotoCapInvoiceId, invoicePhotoTarget } from '@/jobs/photos/targets';
import { StepDone } from '../done/StepDone';
import type { ReviewRecipient } from '../steps/review/types';
import { StepLineItems } from '../steps/StepLineItems';
import { StepProcessing } from '../steps/StepProcessing';
import { StepReview } from '../steps/StepReview';
import type { InvoiceWizard } from './useInvoiceWizard';

interface Props {
  wizard: InvoiceWizard;
  profile: Row<'profiles'>;
}

export function CurrentStep(props: Props) {
  const { state } = props.wizard;
  switch (state.step) {
    case 'lineItems':
      return <Lines {...props} />;
    case 'review':
      return <Review {...props} />;
    case 'delivery':
      return <Delivery {...props} />;
    case 'processing':
      return (
        <StepProcessing
          subSteps={state.subSteps}
          hasFailedSubSteps={state.hasFailedSubSteps}
          allDone={state.allSubStepsDone}
          onRetry={state.retrySubStep}
          onSendInstead={state.sendInsteadAfterFailure}
        />
      );
    case 'done':
      return <Done {...props} />;
  }
}

function Lines({ wizard, profile }: Props) {
  const { state } = wizard;
  const { visitMatch } = wizard.props;
  return (
    <StepLineItems
      lines={state.lines}
      setLines={state.setLines}
      presets={state.presets}
      canProceed={state.canProceedFromLineItems}
      isQuote={wizard.isQuote}
      currencySymbol={getCurrencySymbol(profile.country)}
      byQuantity={wizard.client?.unit_billing}
      visitMatch={
        visitMatch && {
          ...visitMatch,
          onUse: () => visitMatch.onUse(state.lines),
          onDismiss: () => visitMatch.onDismiss(state.lines),
        }
      }
      onNext={state.goNext}
    />
  );
}

function recipientOf({ state, client, canCharge, openClient }: InvoiceWizard): ReviewRecipient {
  return {
    clientId: client?.id,
    clientName: client?.name,
    clientPhone: propertyPhoneForApp(client, state.propertyBilling),
    clientEmail: propertyInvoiceEmailForApp(client, state.propertyBilling),
    hasPhone: state.hasPhone,
    hasEmail: state.hasEmail,
    hasNoContact: state.hasNoContact,
    emailUndelivered: state.emailUndelivered,
    canCharge,
    onNavigateToClient: openClient,
  };
}

const documentOf = ({ mode, isQuote, activeJob }: InvoiceWizard) => ({
  mode,
  isQuote,
  alreadySent: activeJob?.payment_status === 'invoiced',
});

function Review({ wizard, profile }: Props) {
  const { state, activeJob, choice, picks, pick } = wizard;
  const { rail, onChangeBank, onChangeHowToPay } = wizard.payment;
  const photoTarget = invoicePhotoTarget(activeJob);
  return (
    <StepReview
      {...documentOf(wizard)}
      profile={profile}
      lines={state.lines}
      onChangeLines={state.setLines}
      byQuantity={wizard.client?.unit_billing}
      canSend={state.canProceedFromLineItems}
      money={{
        financials: choice === 'charge' ? state.chargeFinancials : state.financials,
        isTaxInclusive: state.isTaxInclusive,
        gstFree: state.gstFree,
        canUseStripe: state.canUseStripe,
        isPriceAgreed: state.isPriceAgreed,
        setIsTaxInclusive: state.setIsTaxInclusive,
        onToggleGstFree: () => state.setGstFree(!state.gstFree),
        onTogglePassFees: () =>
          state.setPassFeesOverride(!(state.passFeesOverride ?? state.effectivePassFees)),
      }}
      note={{ text: state.invoiceNote, onChange: state.setInvoiceNote }}
      quoteValidity={wizard.validity}
      photos={photoTarget && { target: photoTarget, capInvoiceId: invoicePhotoCapInvoiceId(activeJob) }}
      payment={
        rail && { rail, onChangeBank, onChangeHowToPay, onAddCardPayments: wizard.cardSetup.addCardPayments }
      }
      recipient={recipientOf(wizard)}
      delivery={{
        defaultChannel: state.defaultChannel,
        choice,
        remember: picks.remember,
        sheetOpen: picks.sheetOpen,
        onChangeChoice: (channel) => pick({ channel }),
        onChangeRemember: (remember) => pick({ remember }),
        onSheetOpenChange: (sheetOpen) => pick({ sheetOpen }),
        onSend: wizard.sendFromReview,
      }}
    />
  );
}

function Delivery({ wizard, profile }: Props) {
  const { state, picks, pick, validity, sendFromReview } = wizard;
  function backToReview(): void {
    pick({ highCharge: null });
    state.switchToSend();
  }
  return (
    <StepDelivery
      key={picks.highCharge?.total}
      {...documentOf(wizard)}
      {...recipientOf(wizard)}
      currencySymbol={getCurrencySymbol(profile.country)}
      allowShare
      showHeading={false}
      total={state.chargeFinancials.clientPays}
      validity={validity}
      initialWhale={picks.highCharge}
      confirmWhaleCharge={state.confirmWhaleCharge}
      onSelect={(delivery) => sendFromReview(delivery)}
      onBack={backToReview}
      switchToSend={backToReview}
    />
  );
}

function Done({ wizard }: Props) {
  const { state, activeJob, client } = wizard;
  const { onRebook, onInvoiceSent } = wizard.props;
  const navigation = useNavigation();
  const lines = state.lines
    .map((line) => toPricedLine({ ...line, description: line.description.trim() }))
    .filter((line) => line.description);

  function leaveFor(next: () => void): void {
    state.handleDone();
    next();
  }
  const propertyId = activeJob?.property_id ?? null;
  const minutes = activeJob?.duration_minutes;
  const rebook =
    onRebook &&
    client &&
    lines.length > 0 &&
    (() => onRebook({ clientId: client.id, propertyId, lines, minutes }));

  return (
    <StepDone
      message={state.doneMessage}
      chargeResult={state.chargeResultState}
      activeJob={activeJob}
      serviceHint={activeJob?.service_type || lines[0]?.description}
      viewUrl={state.linksResultState?.viewUrl}
      pdfUrl={state.pdfUrlState}
      isDraft={state.isDraftResult}
      isQuote={wizard.isQuote}
      invoiceId={state.invoiceIdState}
      onDone={state.handleDone}
      onInvoiceSent={onInvoiceSent}
      onRebook={rebook ? () => leaveFor(rebook) : undefined}
      onReschedule={(openRescheduleJobId) =>
        leaveFor(() => navigation.navigate('Home', { openRescheduleJobId }, { pop: true }))
      }
      onGoToInvoices={() => leaveFor(() => navigation.navigate('JobHistory', undefined, { pop: true }))}
      onRemindersSettings={() => leaveFor(() => navigation.navigate('Settings', { section: 'invoicing' }))}
    />
  );
}
