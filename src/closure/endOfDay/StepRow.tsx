import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { type Tone, toneColors } from '@/app/ui/tones';

interface Props {
  tone: Tone;
  icon: IconName;
  title: string;
  detail?: string;
  /** What a tap does, in a word. Without it the row only informs. */
  action?: string;
  onPress?: () => void;
  /** For a row that opens out in place */
  isOpen?: boolean;
  testID?: string;
}

/** Something that is left to do for the day, and a button to it. */
export function StepRow({ tone, icon, title, detail, action, onPress, isOpen, testID }: Props) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const { color, backgroundColor } = toneColors(colors, tone);
  const chevron = isOpen === undefined ? 'chevron-forward' : isOpen ? 'chevron-up' : 'chevron-down';
  const row = (
    <>
      <View style={[styles.badge, { backgroundColor }]}>
        <Icon name={icon} size={20} color={color} />
      </View>
      <View style={styles.content}>
        <View style={styles.texts}>
          <Text style={styles.title}>{title}</Text>
          {detail ? <Text style={styles.detail}>{detail}</Text> : null}
        </View>
        {action ? <Text style={styles.action}>{action}</Text> : null}
      </View>
      {action ? <Icon name={chevron} size={18} color={colors.textSecondary} /> : null}
    </>
  );
  if (!action) {
    return (
      <View testID={testID} style={styles.row}>
        {row}
      </View>
    );
  }
  return (
    <Pressable
      testID={testID}
      role="button"
      aria-expanded={isOpen}
      onPress={onPress}
      style={({ pressed }) => [styles.row, pressed && styles.pressed]}
    >
      {row}
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 64,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      padding: 12,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    pressed: { opacity: 0.7 },
    badge: { width: 40, height: 40, borderRadius: 20, alignItems: 'center', justifyContent: 'center' },
    content: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.sm },
    // If the action leaves less width than this for the texts, it wraps to the next line.
    texts: { flex: 1, minWidth: 170 },
    title: textStyles(colors).label,
    detail: textStyles(colors).hint,
    action: { ...boldText(15), color: colors.primary },
  });
