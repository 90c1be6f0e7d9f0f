/*
 * Draws a bordered card with a title, optional lines of text, an optional close button and a
 * wrapping row of buttons. It keeps no state: the caller decides when the card is there and what
 * closing it does. Callers put inPrompt on the buttons they pass as children, so that these grow
 * to fill the row.
 */
import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { CloseButton } from '@/app/ui/CloseButton';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

interface Props {
  title: string;
  /**
   * Each line is also its own React key, so the lines of one card must differ.
   */
  lines?: string[];
  /**
   * Without it the card has no close button, and goes only when the caller stops rendering it.
   */
  onDismiss?: () => void;
  /** Its buttons. */
  children: ReactNode;
}

/** A question or an offer on the done step. */
export function Prompt({ title, lines = [], onDismiss, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.card}>
      <View style={styles.top}>
        <View style={styles.texts}>
          <Text style={styles.title}>{title}</Text>
          {lines.map((line) => (
            <Text key={line} style={styles.line}>
              {line}
            </Text>
          ))}
        </View>
        {onDismiss ? <CloseButton size={20} label={t('common.close')} onPress={onDismiss} /> : null}
      </View>
      <View style={styles.buttons}>{children}</View>
    </View>
  );
}

/** For a prompt's buttons. They share a row if they fit, or else take a row each. */
export const { inPrompt } = StyleSheet.create({ inPrompt: { flexGrow: 1, maxWidth: '100%' } });

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      gap: Spacing.sm,
      padding: Spacing.md,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
    },
    top: { flexDirection: 'row', alignItems: 'center' },
    texts: { flex: 1, gap: Spacing.xs },
    title: textStyles(colors).label,
    line: textStyles(colors).quiet,
    buttons: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.sm },
  });
