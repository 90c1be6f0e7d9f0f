import { memo, type ReactNode } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Shadows, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  title: string;
  subtitle?: string;
  icon: IconName;
  isOpen: boolean;
  onPress: () => void;
  /** Closing the card keeps what was typed into it. */
  keepMounted?: boolean;
  children?: ReactNode;
}

export const Accordion = memo(function Accordion(props: Props) {
  const { title, subtitle, icon, isOpen, onPress, keepMounted, children } = props;
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.card}>
      <Pressable
        role="button"
        aria-label={subtitle ? `${title}. ${subtitle}` : title}
        aria-expanded={isOpen}
        onPress={onPress}
        style={({ pressed }) => [styles.header, pressed && styles.pressed]}
      >
        <View style={styles.icon}>
          <Icon name={icon} size={18} color={styles.title.color} />
        </View>
        <View style={styles.words}>
          <Text style={styles.title}>{title}</Text>
          {subtitle ? <Text style={styles.subtitle}>{subtitle}</Text> : null}
        </View>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={20} color={styles.subtitle.color} />
      </Pressable>
      {isOpen || keepMounted ? (
        <View style={[styles.content, !isOpen && styles.closed]}>{children}</View>
      ) : null}
    </View>
  );
});

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      marginBottom: Spacing.sm,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
      ...Shadows.card,
    },
    header: { minHeight: 56, flexDirection: 'row', alignItems: 'center', gap: 12, padding: Spacing.md },
    pressed: { opacity: 0.7 },
    icon: {
      width: 32,
      height: 32,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: 16,
      backgroundColor: colors.bgTertiary,
    },
    words: { flex: 1 },
    title: textStyles(colors).label,
    subtitle: textStyles(colors).hint,
    content: {
      padding: Spacing.md,
      borderTopWidth: 1,
      borderTopColor: colors.border,
      borderBottomLeftRadius: Radius.md,
      borderBottomRightRadius: Radius.md,
      backgroundColor: colors.bgTertiary,
    },
    closed: { display: 'none' },
  });
