import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { piecesOfText } from '../../../../supabase/functions/_shared/emphasis';

interface Props {
  /** The member's own messages stand on the right. */
  isOwn?: boolean;
  /** It could not be sent. */
  isFaded?: boolean;
  children: ReactNode;
}

export function Bubble({ isOwn, isFaded, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={[styles.bubble, isOwn && styles.own, isFaded && styles.faded]}>
      {typeof children === 'string' ? (
        <Text style={[styles.text, isOwn && styles.ownText]}>{children}</Text>
      ) : (
        children
      )}
    </View>
  );
}

/** A bubble's text, in which asterisks make words bold or italic. */
export function StressedText({ text, isOwn }: { text: string; isOwn?: boolean }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Text style={[styles.text, isOwn && styles.ownText]}>
      {piecesOfText(text).map((piece, place) => (
        <Text key={place} style={piece.look && styles[piece.look]}>
          {piece.text}
        </Text>
      ))}
    </Text>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    bubble: {
      alignSelf: 'flex-start',
      maxWidth: '80%',
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm + 2,
      borderRadius: Radius.lg,
      backgroundColor: colors.bgSecondary,
    },
    own: { alignSelf: 'flex-end', backgroundColor: colors.textPrimary },
    faded: { opacity: 0.8 },
    text: { fontSize: 16, lineHeight: 22, color: colors.textPrimary },
    ownText: { color: colors.bgCard },
    bold: { fontWeight: '700' },
    italic: { fontStyle: 'italic' },
  });
