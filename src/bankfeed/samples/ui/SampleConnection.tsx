/*
 * Shows a card for the linked or unlinked state, and a sheet that leads from the choice of a bank
 * to the consent. The component itself holds only which part of the sheet is open; the parent owns
 * isConnected and count and hears of changes through the callbacks. Cancelling or closing the
 * sheet at either point tells the parent nothing.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { SampleCard } from './SampleCard';

interface Props {
  isConnected: boolean;
  /** How many lines were imported. None before the first connection. */
  count: number;
  onConnect: () => void;
  /**
   * Runs on the press, with no question first. If count stays above 0 afterwards, the card shows
   * the disconnected texts instead of the first-time ones.
   */
  onDisconnect: () => void;
}

/** Simulates linking a bank. */
export function SampleConnection({ isConnected, count, onConnect, onDisconnect }: Props) {
  const texts = useTextStyles();
  // Null keeps the sheet shut. Closing sets it back to null, so a reopened sheet starts at the
  // bank again, even if it was left at the consent.
  const [step, setStep] = useState<'bank' | 'consent' | null>(null);
  const close = () => setStep(null);
  const isConsent = step === 'consent';
  return (
    <>
      {isConnected ? (
        <SampleCard title={t('auBankSample.connected')} body={t('auBankSample.account', { count })}>
          <Button variant="quiet" label={t('auBankSample.disconnect')} onPress={onDisconnect} />
        </SampleCard>
      ) : (
        <SampleCard
          title={t(count ? 'auBankSample.disconnected' : 'auBankSample.connectTitle')}
          body={t(count ? 'auBankSample.disconnectBody' : 'auBankSample.connectBody')}
        >
          <Button label={t('auBankSample.connect')} onPress={() => setStep('bank')} />
        </SampleCard>
      )}
      <Sheet
        ownCloseButton
        visible={step !== null}
        title={t(isConsent ? 'auBankSample.consentTitle' : 'auBankSample.chooseBank')}
        onClose={close}
      >
        <View style={styles.sheet}>
          <Text style={texts.hint}>{t('auBankSample.simulated')}</Text>
          <Text style={texts.body}>
            {t(isConsent ? 'auBankSample.consentBody' : 'auBankSample.fictionalBank')}
          </Text>
          {isConsent ? (
            <Button
              label={t('auBankSample.import')}
              onPress={() => {
                onConnect();
                close();
              }}
            />
          ) : (
            <Button label={t('auBankSample.continue')} onPress={() => setStep('consent')} />
          )}
          <Button variant="quiet" label={t('common.cancel')} onPress={close} />
        </View>
      </Sheet>
    </>
  );
}

const styles = StyleSheet.create({ sheet: { gap: Spacing.sm + Spacing.xs } });
