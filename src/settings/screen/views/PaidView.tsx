import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Spacing } from '@/app/ui/theme';
import { humanizeDbError } from '@/core/dbErrors';
import { toastError } from '@/core/dialogs';
import { getCachedUserId } from '@/core/identity';
import { buildSettings as build } from '@/core/buildSettings';
import { t } from '@/i18n/messages';
import { HowClientsPaySection } from '@/invoicing/howToPay/HowClientsPaySection';
import { StripeEmbeddedOnboarding } from '@/invoicing/cardSetup/StripeEmbeddedOnboarding';
import { StripeEmbeddedPayments } from '@/payments/processor/StripeEmbeddedPayments';
import { useStripeOnboarding } from '@/invoicing/cardSetup/useStripeOnboarding';
import { links } from '@/platform/links';
import { usePaymentSwitches } from '../../payments/usePaymentSwitches';
import { PaymentsSection } from '../../sections';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { canSetHowToPay } from '../summaries';
import { useSettingsStore } from '../useSettingsStore';
import type { ViewProps } from '../views';

export function PaidView({ onShow }: ViewProps) {
  const { store, settings } = useSettingsStore();
  const { profile, errors } = settings;
  function reload(): void {
    // A load that is running may have missed this change. `noteSaved` makes it start again.
    store.noteSaved();
    void store.fetchInitialData();
  }
  const onboarding = useStripeOnboarding(reload);
  const [isAccountOpen, setIsAccountOpen] = useState(false);
  const switches = usePaymentSwitches(() => onShow('banktax'));
  return (
    <>
      <SettingsGroup padded>
        {canSetHowToPay(settings) ? (
          <View style={styles.above}>
            <HowClientsPaySection
              value={profile.payment_instructions}
              onChange={(payment_instructions) =>
                store.editProfile((old) => ({ ...old, payment_instructions }))
              }
              businessName={profile.business_name}
              stripeOn={profile.stripe_onboarded}
              errors={errors.payment_instructions}
            />
          </View>
        ) : null}
        <PaymentsSection
          {...switches}
          profile={profile}
          setProfile={store.editProfile}
          userId={getCachedUserId()}
          stripeLoading={onboarding.loading}
          onConnectStripeNew={onboarding.startEmbeddedFlow}
          onConnectStripeExisting={onboarding.startOAuthFlow}
          onOpenStripeDashboard={() => void openDashboard()}
          onOpenStripePayments={() => setIsAccountOpen(true)}
        />
      </SettingsGroup>
      <StripeEmbeddedOnboarding
        visible={onboarding.embeddedVisible}
        stripePlatform={profile.stripe_platform}
        onClose={onboarding.closeEmbedded}
        onUnavailable={onboarding.embeddedUnavailable}
        onLinkExisting={onboarding.linkExistingFromEmbedded}
      />
      <StripeEmbeddedPayments
        visible={isAccountOpen}
        onClose={() => {
          setIsAccountOpen(false);
          reload();
        }}
      />
    </>
  );
}

async function openDashboard(): Promise<void> {
  try {
    await links.open(build.stripeDashboardUrl());
  } catch (failure) {
    toastError(t('settings.couldNotOpenBrowser', { message: humanizeDbError(failure) }));
  }
}

const styles = StyleSheet.create({ above: { marginBottom: Spacing.md } });
