import { Pressable, StyleSheet, Text } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { isOffice } from '@/core/identity';
import { wholeAmount } from '@/core/money';
import { t, tPlural } from '@/i18n/messages';
import { sumOfPrices } from '@/jobs/prices';
import { isToInvoice } from '@/jobs/toInvoice';
import type { HomeJob } from '../types';

interface Props {
  completed: readonly HomeJob[];
  onPress: () => void;
}

/** Lets the owner bill several finished jobs in one go. A single job has a button on its card. */
export function ToInvoiceStrip({ completed, onPress }: Props) {
  const styles = useThemedStyles(makeStyles);
  const unbilled = completed.filter(isToInvoice);
  if (isOffice() || unbilled.length < 2) return null;
  const amount = wholeAmount(sumOfPrices(unbilled));
  return (
    <Pressable role="button" onPress={onPress} style={styles.strip}>
      <Icon name="layers-outline" size={20} color={styles.text.color} />
      <Text style={styles.text}>{tPlural('endOfDay.toInvoice', unbilled.length, { amount })}</Text>
      <Text style={styles.link}>{`${t('endOfDay.reviewSend')} ›`}</Text>
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    strip: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      marginHorizontal: Spacing.md,
      marginVertical: Spacing.xs,
      paddingHorizontal: 12,
      paddingVertical: Spacing.xs,
      borderRadius: Radius.md,
      backgroundColor: colors.warningBg,
    },
    text: { flex: 1, ...boldText(15), color: colors.warningText },
    link: { ...boldText(15), color: colors.primaryDark },
  });
