/*
 * Lays out a step as a scrolling column with an optional heading and, below it, a fixed footer
 * with a back button. The choices come in as `children` and carry their own handlers.
 */
import { type ReactNode, useContext } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { Button } from '@/app/ui/Button';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

interface Props {
  title?: string;
  /**
   * Shown only together with a title.
   */
  subtitle?: string;
  /** Without it, there is no way back. */
  onBack?: () => void;
  /**
   * Disables the back button alone; the children have to be disabled by whoever passes them in.
   */
  isBusy?: boolean;
  children: ReactNode;
}

/** A step whose choices lead on by themselves, so that its footer only leads back. */
export function ChoiceStep({ title, subtitle, onBack, isBusy, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  // Reads the context directly, because the library's `useSafeAreaInsets` throws when there is no
  // provider. Here a missing provider counts as an inset of 0. The footer takes the larger of the
  // inset and its usual padding, not their sum.
  const bottomInset = useContext(SafeAreaInsetsContext)?.bottom ?? 0;
  return (
    <View style={styles.step}>
      <ScrollView contentContainerStyle={styles.content}>
        {title ? (
          <View style={styles.heading}>
            <Text role="heading" style={styles.title}>
              {title}
            </Text>
            {subtitle ? <Text style={styles.subtitle}>{subtitle}</Text> : null}
          </View>
        ) : null}
        {children}
      </ScrollView>
      {onBack ? (
        <View style={[styles.footer, { paddingBottom: Math.max(bottomInset, Spacing.md) }]}>
          <Button
            variant="quiet"
            label={t('invoiceWizard.deliveryBack')}
            disabled={isBusy}
            onPress={onBack}
          />
        </View>
      ) : null}
    </View>
  );
}

/**
 * The footer's `padding` covers all sides, and the `paddingBottom` set during rendering overrides
 * it at the bottom.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    step: { flex: 1, backgroundColor: colors.bgCard },
    content: { gap: Spacing.lg, padding: Spacing.md },
    heading: { gap: Spacing.xs, marginTop: Spacing.sm },
    title: { ...boldText(22), color: colors.textPrimary },
    subtitle: { fontSize: 14, lineHeight: 19, color: colors.textSecondary },
    footer: { padding: Spacing.md, borderTopWidth: 1, borderTopColor: colors.border },
  });
