import { useState } from 'react';
import { StyleSheet, Text } from 'react-native';
import { Sheet } from '@/app/ui/Sheet';
import { Spacing, useTheme } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t, type TextKey } from '@/i18n/messages';

// The card processor's own forms aren't part of the app yet: the sheets say so, and only close.

/** `onDone` runs when the owner is back from the card processor. */
export function useStripeOnboarding(onDone: () => void) {
  const [embeddedVisible, setEmbeddedVisible] = useState(false);
  const hide = () => setEmbeddedVisible(false);
  return {
    embeddedVisible,
    startEmbeddedFlow: () => setEmbeddedVisible(true),
    closeEmbedded: () => {
      hide();
      onDone();
    },
    embeddedUnavailable: hide,
    linkExistingFromEmbedded: hide,
  };
}

interface OnboardingProps {
  visible: boolean;
  onClose: () => void;
  onUnavailable: () => void;
  onLinkExisting: () => void;
}

export const StripeEmbeddedOnboarding = ({ visible, onClose }: OnboardingProps) => (
  <ClosedSheet titleKey="settings.stripeEmbeddedTitle" visible={visible} onClose={onClose} />
);

interface PaymentsProps {
  visible: boolean;
  initialTab?: 'payouts' | 'payments';
  onClose: () => void;
}

export const StripeEmbeddedPayments = ({ visible, onClose }: PaymentsProps) => (
  <ClosedSheet titleKey="settings.stripePaymentsTitle" visible={visible} onClose={onClose} />
);

interface Props {
  titleKey: TextKey;
  visible: boolean;
  onClose: () => void;
}

function ClosedSheet({ titleKey, visible, onClose }: Props) {
  useLanguage();
  const { textPrimary } = useTheme();
  return (
    <Sheet closeButton title={t(titleKey)} visible={visible} onClose={onClose}>
      <Text style={[styles.text, { color: textPrimary }]}>{t('settings.stripeEmbeddedError')}</Text>
    </Sheet>
  );
}

const styles = StyleSheet.create({ text: { paddingBottom: Spacing.lg, fontSize: 16, lineHeight: 22 } });
