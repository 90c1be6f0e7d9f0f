import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from './Icon';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from './theme';

export interface Choice {
  icon: IconName;
  /** By default, the variant's colour. */
  iconColor?: string;
  title: string;
  detail: string;
  /** "main" stands out, "charge" takes the client's money. */
  variant?: 'plain' | 'main' | 'charge';
}

interface Props extends Choice {
  /** Makes the card a radio button. Otherwise, a tap leads on at once. */
  checked?: boolean;
  disabled?: boolean;
  busy?: boolean;
  onPress: () => void;
}

export function ChoiceCard(props: Props) {
  const { icon, iconColor, title, detail, variant = 'plain' } = props;
  const { checked, disabled, busy, onPress } = props;
  const styles = useThemedStyles(makeStyles);
  const { ink, faint, accent, badge, ...surface } = lookOf(variant, useTheme());
  const isRadio = checked !== undefined;
  const mark = !isRadio ? 'chevron-forward' : checked ? 'radio-button-on' : 'radio-button-off';
  return (
    <Pressable
      role={isRadio ? 'radio' : 'button'}
      aria-label={`${title}, ${detail}`}
      aria-checked={checked}
      aria-busy={busy}
      disabled={disabled || busy}
      onPress={onPress}
      style={({ pressed }) => [
        styles.card,
        surface,
        checked && variant === 'plain' && styles.checked,
        (pressed || disabled) && styles.dimmed,
      ]}
    >
      <View style={[styles.badge, { backgroundColor: badge }]}>
        <Icon name={icon} size={22} color={iconColor ?? accent} />
      </View>
      <View style={styles.texts}>
        <Text style={[styles.title, { color: ink }]}>{title}</Text>
        <Text style={[styles.detail, { color: faint }]}>{detail}</Text>
      </View>
      {busy ? (
        <ActivityIndicator color={ink} />
      ) : (
        <Icon name={mark} size={22} color={checked ? ink : faint} />
      )}
    </Pressable>
  );
}

function lookOf(variant: Choice['variant'], colors: ThemePalette) {
  const { textPrimary, bgCard, stripe } = colors;
  const plain = {
    ink: textPrimary,
    faint: colors.textSecondary,
    accent: textPrimary,
    badge: colors.bgSecondary,
    backgroundColor: bgCard,
    borderColor: colors.border,
  };
  if (variant === 'main') {
    return {
      ...plain,
      ink: bgCard,
      faint: colors.border,
      backgroundColor: textPrimary,
      borderColor: textPrimary,
    };
  }
  if (variant === 'charge') {
    return { ...plain, accent: stripe, badge: bgCard, backgroundColor: colors.stripeBg, borderColor: stripe };
  }
  return plain;
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.md,
      paddingHorizontal: Spacing.md,
      paddingVertical: 14,
      borderWidth: 1,
      borderRadius: Radius.md,
    },
    checked: { borderColor: colors.textPrimary, backgroundColor: colors.bgTertiary },
    dimmed: { opacity: 0.5 },
    badge: { width: 40, height: 40, alignItems: 'center', justifyContent: 'center', borderRadius: Radius.sm },
    texts: { flex: 1, gap: 2 },
    title: boldText(17),
    detail: { fontSize: 14, lineHeight: 19 },
  });
