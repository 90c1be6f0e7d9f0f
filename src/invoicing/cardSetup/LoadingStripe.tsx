import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { Colors, Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

/** Covers its parent, and lets touches through. White in every theme, as the processor's views are. */
export const LoadingStripe = () => (
  <View style={styles.cover}>
    <ActivityIndicator aria-label={t('common.loading')} size="large" color={Colors.textSecondary} />
    <Text style={styles.text}>{t('settings.stripeEmbeddedLoading')}</Text>
  </View>
);

const styles = StyleSheet.create({
  cover: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    gap: Spacing.md,
    backgroundColor: Colors.white,
    pointerEvents: 'none',
  },
  text: textStyles(Colors).quiet,
});
