import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { Loading } from '@/app/ui/Loading';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { getCachedCountry } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { amountWithCents } from '@/core/money';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import type { DeliveryMode } from '../types';
import type { ClientChannel, PhoneAndEmail } from './clientChannels';
import { ChannelCard } from './ChannelCard';
import { ChoiceStep } from './ChoiceStep';
import { DeliveryWarning } from './DeliveryWarning';
import { HighValueWarning } from './HighValueWarning';
import { SaveOrDownloadButtons } from './SaveOrDownloadButtons';
import { QuoteValidityChips, type ValidityField } from './QuoteValidityChips';

/** A charge above the usual AutoPay limit. */
interface HighValue {
  limit: number;
  total: number;
}

/** `whaleCheck`: nothing was charged yet, as the user must confirm the amount. */
type DeliveryResult = ({ whaleCheck?: boolean } & Partial<HighValue>) | null | void;

export interface StepDeliveryProps extends PhoneAndEmail {
  mode: 'send' | 'resend' | 'new' | 'charge';
  isQuote?: boolean;
  alreadySent?: boolean;
  showHeading?: boolean;
  total?: number;
  currencySymbol?: string;
  validity?: ValidityField | null;

  clientId?: string | null;
  clientName?: string | null;
  hasEmail: boolean;
  hasPhone: boolean;
  hasNoContact: boolean;
  emailUndelivered?: boolean;
  allowShare?: boolean;
  canCharge: boolean;

  /** Must tell the user about its own failures. */
  onSelect: (method: DeliveryMode) => Promise<DeliveryResult>;
  onBack: () => void;
  onNavigateToClient?: (clientId: string) => void;

  /** A high charge about which the step warns first. */
  initialWhale?: HighValue | null;
  confirmWhaleCharge?: () => Promise<unknown>;
  /** Returns to the review step. Called if the user cancels the warning about a high charge. */
  switchToSend?: () => void;
}

/** The choice of how an invoice or a quote reaches the client. The caller then sends or charges it. */
export function StepDelivery(props: StepDeliveryProps) {
  const {
    mode,
    isQuote,
    showHeading = true,
    total,
    clientName,
    validity,
    hasEmail,
    hasPhone,
    canCharge,
  } = props;
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const [highValue, setHighValue] = useState(props.initialWhale ?? null);
  const [isBusy, whileBusy] = useBusy();
  const symbol = props.currencySymbol || getCurrencySymbol(getCachedCountry());

  const choose = (method: DeliveryMode) =>
    whileBusy(async () => {
      logger.logEvent('invoice_delivery_method_selected', { method, mode, hasEmail, hasPhone, canCharge });
      const result = await props.onSelect(method);
      if (result?.whaleCheck) setHighValue({ limit: result.limit ?? 0, total: result.total ?? 0 });
    });

  if (isBusy) return <Loading />;
  if (highValue) {
    return (
      <HighValueWarning
        total={amountWithCents(highValue.total, symbol)}
        limit={amountWithCents(highValue.limit, symbol)}
        onCharge={() => whileBusy(async () => props.confirmWhaleCharge?.())}
        onSendInstead={() => setHighValue(null)}
        onCancel={() => {
          setHighValue(null);
          props.switchToSend?.();
        }}
      />
    );
  }

  const noun = t(isQuote ? 'term.quote' : 'term.invoice');
  const title = t(
    mode === 'resend' ? 'invoiceWizard.deliveryResendNoun' : 'invoiceWizard.deliveryHowToSend',
    { noun },
  );
  return (
    <ChoiceStep
      title={showHeading ? title : undefined}
      subtitle={t('invoiceWizard.deliverySubtitle', { noun: noun.toLowerCase() })}
      onBack={props.onBack}
    >
      {typeof total === 'number' ? (
        <View>
          <Text style={styles.amount}>{amountWithCents(total, symbol)}</Text>
          {clientName ? (
            <Text style={styles.client}>{t('invoiceWizard.deliveryToClient', { client: clientName })}</Text>
          ) : null}
        </View>
      ) : null}
      {isQuote && validity ? <QuoteValidityChips {...validity} /> : null}
      <Methods {...props} onChoose={choose} />
    </ChoiceStep>
  );
}

function Methods(props: StepDeliveryProps & { onChoose: (method: DeliveryMode) => void }) {
  const { hasEmail, hasPhone, canCharge, clientId, onNavigateToClient, onChoose } = props;
  const styles = useThemedStyles(makeStyles);
  const openClient = onNavigateToClient && clientId ? () => onNavigateToClient(clientId) : undefined;
  const card = (channel: ClientChannel) => (
    <ChannelCard
      channel={channel}
      contacts={props}
      emailUndelivered={props.emailUndelivered}
      onFixEmail={openClient}
      onPress={() => onChoose(channel)}
    />
  );
  return (
    <View style={styles.methods}>
      {props.hasNoContact ? (
        <DeliveryWarning text={t('invoiceWizard.deliveryNoContactWarning')}>
          {openClient ? <LinkButton label={t('common.add')} onPress={openClient} /> : null}
        </DeliveryWarning>
      ) : null}
      {hasPhone ? card('sms') : null}
      {hasEmail ? card('email') : null}
      {hasEmail && hasPhone ? card('both') : null}
      {props.allowShare ? card('share') : null}
      {props.mode === 'charge' && !canCharge ? (
        <DeliveryWarning text={t('invoiceWizard.deliveryAutopayInactive')} />
      ) : null}
      <SaveOrDownloadButtons
        draftLabel={t(
          props.alreadySent ? 'invoiceWizard.deliverySaveChanges' : 'invoiceWizard.deliverySaveDraft',
        )}
        onSaveDraft={() => onChoose('update_only')}
        onDownloadPdf={() => onChoose('download_pdf')}
      />
      {canCharge ? card('charge') : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    amount: { ...boldText(36), textAlign: 'center', color: colors.textPrimary },
    client: { fontSize: 16, lineHeight: 22, textAlign: 'center', color: colors.textSecondary },
    methods: { gap: Spacing.sm },
  });
