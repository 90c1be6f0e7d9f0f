/*
 * Draws the message that takes the place of the processor's views: an offline icon, a text chosen
 * by `reason`, a retry button where one makes sense, and the close button passed in as `children`.
 * It keeps no state of its own, so what another try does is up to `onRetry`.
 */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { UnavailableReason } from './loadConnect';

interface Props {
  reason: UnavailableReason;
  onRetry: () => void;
  /** The button that closes the sheet. */
  children: ReactNode;
}

/** Shown instead of the processor's views if they can't be loaded. */
export function StripeUnavailable({ reason, onRetry, children }: Props) {
  const texts = useTextStyles();
  // This reason swaps the text and also drops the retry button. The four others, such as
  // `load_error`, share the general text and keep the button.
  const needsSupport = reason === 'needs_support';
  return (
    <View style={styles.place}>
      <View style={styles.icon}>
        <Icon name="cloud-offline-outline" size={40} color={texts.quiet.color} />
      </View>
      <Text role="alert" style={[texts.body, styles.message]}>
        {t(needsSupport ? 'settings.stripeUsPlatformUnavailable' : 'settings.stripeEmbeddedError')}
      </Text>
      {needsSupport ? null : <Button variant="quiet" label={t('common.retry')} onPress={onRetry} />}
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  place: { flex: 1, justifyContent: 'center', gap: Spacing.md, padding: Spacing.lg },
  icon: { alignItems: 'center' },
  message: { textAlign: 'center' },
});
