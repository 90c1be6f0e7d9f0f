import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { LinkButton } from '@/app/ui/LinkButton';
import { PageSheet } from '@/app/ui/PageSheet';
import { Spacing } from '@/app/ui/theme';
import { getCachedCountry } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { messageOf } from '@/core/net';
import { buildSettings } from '@/core/buildSettings';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { canLinkExistingStripe } from './linking';
import type { UnavailableReason } from './loadConnect';
import { LoadingStripe } from './LoadingStripe';
import { StripeUnavailable } from './StripeUnavailable';
import { useConnectInstance } from './useConnectInstance';
import type { CloseReason } from './useStripeOnboarding';

interface Props {
  visible: boolean;
  /** The profile's `stripe_platform`. */
  stripePlatform?: string | null;
  onClose: (reason: CloseReason) => void;
  /** The form can't be loaded, and the user chose the browser instead. */
  onUnavailable: (reason: UnavailableReason) => void;
  onLinkExisting?: () => void;
}

/** The processor's form for the business's account, inside the app. `useStripeOnboarding` returns its handlers. */
export function StripeEmbeddedOnboarding({
  visible,
  stripePlatform,
  onClose,
  onUnavailable,
  onLinkExisting,
}: Props) {
  useLanguage();
  const { state, initialise, fail } = useConnectInstance(visible, 'stripe_embedded_open');
  const [isPageLoaded, setIsPageLoaded] = useState(false);
  const title = t('settings.stripeEmbeddedTitle');
  const dismiss = () => onClose('dismissed');

  function retry(): void {
    setIsPageLoaded(false);
    initialise();
  }

  function body() {
    if (state.kind === 'error') {
      return (
        <StripeUnavailable reason={state.reason} onRetry={retry}>
          {state.reason === 'needs_support' ? (
            <Button label={t('common.close')} onPress={dismiss} />
          ) : (
            <Button
              label={t('settings.stripeEmbeddedOpenBrowser')}
              onPress={() => onUnavailable(state.reason)}
            />
          )}
        </StripeUnavailable>
      );
    }
    if (state.kind !== 'ready') return <LoadingStripe />;
    const { Provider, Onboarding } = state.sdk;
    return (
      <Provider instance={state.instance}>
        <Onboarding
          title={title}
          privacyPolicyUrl={`${buildSettings.siteUrl()}/privacy`}
          fullTermsOfServiceUrl={`${buildSettings.siteUrl()}/terms`}
          onPageDidLoad={() => setIsPageLoaded(true)}
          onLoadError={({ error }) => {
            logger.logEvent('stripe_embedded_load_error', { message: messageOf(error).slice(0, 100) });
            fail('load_error');
          }}
          onExit={() => {
            logger.logEvent('stripe_embedded_exit');
            onClose('exit');
          }}
        />
        {isPageLoaded ? null : <LoadingStripe />}
      </Provider>
    );
  }

  return (
    <PageSheet visible={visible} title={title} onClose={dismiss}>
      {onLinkExisting && canLinkExistingStripe(getCachedCountry(), stripePlatform) ? (
        <LinkButton
          icon="link-outline"
          label={t('phase9.linkExisting')}
          onPress={() => onLinkExisting()}
          style={styles.link}
        />
      ) : null}
      <View style={styles.body}>{body()}</View>
    </PageSheet>
  );
}

const styles = StyleSheet.create({ link: { paddingHorizontal: Spacing.md }, body: { flex: 1 } });
