import type { ReactNode } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  title: string;
  mark: ReactNode;
  isOpen: boolean;
  onToggle: () => void;
  children: ReactNode;
}

/** A card that shows what it holds once its title is tapped. */
export function Panel({ title, mark, isOpen, onToggle, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.panel}>
      <Pressable
        role="button"
        aria-expanded={isOpen}
        onPress={onToggle}
        style={({ pressed }) => [styles.header, pressed && styles.pressed]}
      >
        {mark}
        <Text style={styles.title}>{title}</Text>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={20} color={styles.title.color} />
      </Pressable>
      {isOpen ? <View style={styles.body}>{children}</View> : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    header: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
    },
    pressed: { opacity: 0.5 },
    title: { ...boldText(15), flex: 1, color: colors.textPrimary },
    body: { gap: Spacing.md, padding: Spacing.md, paddingTop: Spacing.xs },
  });
