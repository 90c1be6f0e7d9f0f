import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  text: string;
  /** A link to solve the problem. */
  children?: ReactNode;
}

/** Why a document can't reach its client as planned. */
export function DeliveryWarning({ text, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.warning}>
      <Icon name="alert-circle" size={20} color={styles.text.color} />
      <Text style={styles.text}>{text}</Text>
      {children}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    warning: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      marginTop: Spacing.xs,
      paddingHorizontal: 12,
      borderRadius: Radius.md,
      backgroundColor: colors.warningBg,
    },
    text: { ...textStyles(colors).hint, flex: 1, paddingVertical: Spacing.sm, color: colors.warningText },
  });
