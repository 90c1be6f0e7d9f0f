/*
 * Shows the recipient, any delivery warnings and the send button, and controls the sheet with the
 * other ways to send or save. The button and the sheet's send, draft and PDF actions all go
 * through `send` to `handOver`, which logs the choice and passes it to `delivery.onSend`. They
 * share one busy state, which also covers opening the client. The chosen channel, the "remember"
 * tick and whether the sheet is open belong to the parent, so they change only through the
 * callbacks in `delivery`.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { sendsEmail } from '../../../delivery/clientChannels';
import { DeliveryWarning } from '../../../delivery/DeliveryWarning';
import { SendChannelSheet } from '../../../delivery/SendChannelSheet';
import { UndeliveredEmailLine } from '../../../delivery/UndeliveredEmailLine';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { availableChannels, isSendChannel } from '../../../sendChannels';
import type { DeliveryMode } from '../../../types';
import type { WizardMode } from '../../entry';
import { StepFooter } from '../StepFooter';
import { recipientLine } from './sendTexts';
import type { ReviewDelivery, ReviewRecipient } from './types';

interface Props {
  mode: WizardMode;
  alreadySent: boolean;
  canSend: boolean;
  canSave: boolean;
  sendLabel: string;
  recipient: ReviewRecipient;
  delivery: ReviewDelivery;
}

/** Shows where the document goes, and sends it. A sheet offers other ways to send or save the document. */
export function SendFooter(props: Props) {
  const { mode, canSend, sendLabel, recipient, delivery } = props;
  const { clientId, clientEmail, emailUndelivered, onNavigateToClient } = recipient;
  const { choice } = delivery;
  const styles = useThemedStyles(makeStyles);
  const [isBusy, whileBusy] = useBusy();
  const isNew = useIsNew();

  const send = (method: DeliveryMode) => whileBusy(() => handOver(method, props));
  // Undefined without a client id or a way to navigate. The link to add a contact and the sheet's
  // action for fixing the email are then left out.
  const openClient =
    clientId && onNavigateToClient ? () => whileBusy(() => onNavigateToClient(clientId)) : undefined;
  const closeSheet = () => delivery.onSheetOpenChange(false);
  // Makes a handler that closes the sheet before it acts, so the sheet isn't left open over the
  // client's page or while the document is being sent.
  const fromSheet = (action: () => unknown) => () => {
    closeSheet();
    action();
  };

  // The warnings don't exclude each other: a charge that isn't possible and an undelivered email,
  // say, are both shown. They stand above the button and don't disable it themselves.
  const whereTo = (
    <>
      {mode === 'charge' && !recipient.canCharge ? (
        <DeliveryWarning text={t('invoiceWizard.deliveryAutopayInactive')} />
      ) : null}
      {recipient.hasNoContact ? (
        <DeliveryWarning text={t('invoiceWizard.noContactShort')}>
          {openClient ? <LinkButton label={t('common.add')} onPress={openClient} style={styles.add} /> : null}
        </DeliveryWarning>
      ) : null}
      {emailUndelivered && clientEmail ? (
        <UndeliveredEmailLine email={clientEmail} onPress={openClient} />
      ) : null}
      <View style={styles.recipient}>
        <Text numberOfLines={2} style={styles.recipientText}>
          {recipientLine(choice, recipient)}
        </Text>
        <LinkButton
          label={t('invoiceWizard.change')}
          aria-label={t('invoiceWizard.changeHowToSend')}
          disabled={isBusy}
          onPress={() => delivery.onSheetOpenChange(true)}
        />
      </View>
    </>
  );

  // The button waits until the footer is no longer new, and it stays disabled while the chosen way
  // sends an email to an address that is marked as undelivered. Another choice in the sheet can
  // enable it again. Saving a draft has its own condition, `canSave`.
  return (
    <>
      <StepFooter above={whereTo} problem={canSend ? null : t('invoiceWizard.addDescriptionPriceHint')}>
        <Button
          label={sendLabel}
          busy={isBusy}
          disabled={isNew || !canSend || (emailUndelivered && sendsEmail(choice))}
          onPress={() => send(choice)}
          style={[styles.send, choice === 'charge' && styles.charge]}
        />
      </StepFooter>
      <SendChannelSheet
        visible={delivery.sheetOpen}
        onClose={closeSheet}
        clientName={recipient.clientName}
        clientPhone={recipient.clientPhone}
        clientEmail={clientEmail}
        channels={availableChannels(recipient)}
        canCharge={recipient.canCharge}
        selected={choice}
        onSelect={delivery.onChangeChoice}
        emailUndelivered={emailUndelivered}
        onFixEmail={openClient && fromSheet(openClient)}
        canRemember={!!clientId}
        remember={delivery.remember}
        onToggleRemember={() => delivery.onChangeRemember(!delivery.remember)}
        busy={isBusy}
        canSend={canSend}
        canSave={props.canSave}
        sendLabel={sendLabel}
        onSend={fromSheet(() => send(choice))}
        draftLabel={t(
          props.alreadySent ? 'invoiceWizard.deliverySaveChanges' : 'invoiceWizard.deliverySaveDraft',
        )}
        onSaveDraft={fromSheet(() => send('update_only'))}
        onDownloadPdf={fromSheet(() => send('download_pdf'))}
      />
    </>
  );
}

/**
 * In milliseconds, so the button stays disabled for one second.
 */
const NEW_MS = 1000;

/**
 * True for a moment after the review appears. The send button takes the place of the REVIEW button, so it would get
 * the second half of a double tap, or a tap that comes just after the wizard has moved on by itself.
 */
function useIsNew(): boolean {
  // Starts as true, so the button is already disabled when it is first drawn. An effect that
  // disabled it would come after that.
  const [isNew, setIsNew] = useState(true);
  useEffect(() => {
    const timer = setTimeout(() => setIsNew(false), NEW_MS);
    // Cancels the timer if the footer goes away before the second is over.
    return () => clearTimeout(timer);
  }, []);
  return isNew;
}

/**
 * Logs before sending, so the events record what was chosen and not whether it arrived. The
 * promise of `onSend` is returned so that `whileBusy` can follow it.
 */
function handOver(method: DeliveryMode, { mode, recipient, delivery }: Props): Promise<unknown> {
  const { hasEmail, hasPhone, canCharge, clientId } = recipient;
  const isChannel = isSendChannel(method);
  // The tick alone isn't enough: there must be a client to remember the channel for, and the
  // method must be a channel. With the tick set but no client id, `onSend` gets `remember: false`.
  const remember = delivery.remember && !!clientId && isChannel;
  // Logs whether there is an email or a phone number, not the email or the number itself.
  const selection = { method, mode, hasEmail, hasPhone, canCharge, source: 'review' };
  logger.logEvent('invoice_delivery_method_selected', selection);
  // Also logged when the channel is the default one but the tick is set; `from` and `to` are then
  // equal. Methods that aren't channels don't count as a change.
  if (isChannel && (method !== delivery.defaultChannel || delivery.remember)) {
    const change = { from: delivery.defaultChannel, to: method, remembered: remember };
    logger.logEvent('invoice_send_channel_changed', change);
  }
  return delivery.onSend(method, { remember });
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    recipient: { flexDirection: 'row', alignItems: 'center', gap: Spacing.md },
    recipientText: { ...textStyles(colors).hint, flex: 1 },
    add: { justifyContent: 'flex-end' },
    send: { minHeight: 52 },
    charge: { backgroundColor: colors.stripe },
  });
