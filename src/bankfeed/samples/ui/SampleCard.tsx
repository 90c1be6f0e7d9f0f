/*
 * Draws a card in which a badge, title or body that is missing or empty takes up no element, with
 * the children below the texts.
 */
import type { ReactNode, Ref } from 'react';
import { StyleSheet, Text, View, type ViewInstance } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { cardStyle, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  /** Above the title, in small print. */
  badge?: string;
  title?: string;
  body?: string;
  /** The tour is at this card. */
  highlight?: boolean;
  /** Screen readers read it out when it changes. */
  isAnnounced?: boolean;
  /**
   * Goes to the outer View, so a caller can measure the whole card or scroll to it.
   */
  ref?: Ref<ViewInstance>;
  children?: ReactNode;
}

export function SampleCard({ badge, title, body, highlight, isAnnounced, ref, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View
      aria-live={isAnnounced ? 'polite' : undefined}
      ref={ref}
      style={[styles.card, highlight && styles.highlight]}
    >
      {badge ? <Text style={styles.badge}>{badge}</Text> : null}
      {title ? (
        <Text role="heading" style={styles.title}>
          {title}
        </Text>
      ) : null}
      {body ? <Text style={styles.body}>{body}</Text> : null}
      {children}
    </View>
  );
}

/**
 * Takes the palette as an argument, so no colour is fixed here. The badge borrows the hint style,
 * and the highlight adds a border on top of the card style.
 */
const makeStyles = (colors: ThemePalette) => {
  const { title, body, hint } = textStyles(colors);
  return StyleSheet.create({
    card: cardStyle(colors),
    highlight: { borderWidth: 2, borderColor: colors.primary },
    badge: hint,
    title,
    body,
  });
};
