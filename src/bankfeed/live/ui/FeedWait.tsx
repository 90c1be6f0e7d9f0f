/*
 * Shows a spinner while the bank feed loads, then a failure message with a retry once
 * `LOADING_FALLBACK_MS` has passed. Only the clock decides this: the component isn't told how the
 * load is going, and the wait ends when the parent stops rendering it.
 */
import { useEffect, useState } from 'react';
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

export const LOADING_FALLBACK_MS = 20_000;

/** Shown while the bank feed loads. After a while it offers a retry, though the first load may still succeed. */
export function FeedWait({ onRetry }: { onRetry: () => void }) {
  const texts = useTextStyles();
  const [isLate, setIsLate] = useState(false);
  useEffect(() => {
    if (isLate) return undefined;
    const timer = setTimeout(() => setIsLate(true), LOADING_FALLBACK_MS);
    // Stops the timer if the feed arrives first and this unmounts.
    return () => clearTimeout(timer);
  }, [isLate]);

  if (isLate) {
    const retry = () => {
      // Brings back the spinner and reruns the effect, so each retry gets a full 20 seconds.
      setIsLate(false);
      onRetry();
    };
    return <LoadFailed message={t('bankFeed.liveLoadFailed')} onRetry={retry} />;
  }
  return (
    <View aria-live="polite" style={styles.wait}>
      <ActivityIndicator color={texts.quiet.color} />
      <Text style={texts.quiet}>{t('bankFeed.liveLoading')}</Text>
    </View>
  );
}

const styles = StyleSheet.create({ wait: { alignItems: 'center', gap: Spacing.sm, padding: Spacing.lg } });
