import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { PageSheet } from '@/app/ui/PageSheet';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { type AccountTab, AccountViews } from './ui/AccountViews';
import { LoadingStripe } from '@/invoicing/cardSetup/LoadingStripe';
import { StripeUnavailable } from '@/invoicing/cardSetup/StripeUnavailable';
import { useConnectInstance } from '@/invoicing/cardSetup/useConnectInstance';

interface Props {
  visible: boolean;
  initialTab?: AccountTab;
  onClose: () => void;
}

/** The business's payouts and payments, as the card processor shows them. */
export function StripeEmbeddedPayments({ visible, initialTab = 'payouts', onClose }: Props) {
  useLanguage();
  const { state, initialise, fail } = useConnectInstance(visible, 'stripe_payments_open');
  const [chosenTab, setChosenTab] = useState<AccountTab | null>(null);
  if (!visible && chosenTab) setChosenTab(null);

  function body() {
    if (state.kind === 'error') {
      return (
        <StripeUnavailable reason={state.reason} onRetry={initialise}>
          <Button label={t('common.close')} onPress={() => onClose()} />
        </StripeUnavailable>
      );
    }
    if (state.kind !== 'ready') return <LoadingStripe />;
    return (
      <AccountViews
        connect={state}
        tab={chosenTab ?? initialTab}
        onSelect={setChosenTab}
        onLoadError={() => fail('load_error')}
      />
    );
  }

  return (
    <PageSheet visible={visible} title={t('settings.stripePaymentsTitle')} onClose={onClose}>
      <View style={styles.body}>{body()}</View>
    </PageSheet>
  );
}

const styles = StyleSheet.create({ body: { flex: 1 } });
