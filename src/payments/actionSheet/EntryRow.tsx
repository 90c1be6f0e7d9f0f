import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';

export interface Entry {
  icon: IconName;
  labelKey: TextKey;
  /** A second line. */
  noteKey?: TextKey;
  /** "money" marks actions by which an invoice gets paid. */
  tone?: 'money' | 'danger';
  /** It opens another page of the sheet. */
  leadsOn?: boolean;
}

export function EntryRow({
  icon,
  labelKey,
  noteKey,
  tone,
  leadsOn,
  isBusy,
  onPress,
}: Entry & { isBusy?: boolean; onPress: () => void }) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const color = tone === 'danger' ? colors.dangerText : colors.textPrimary;
  return (
    <Pressable
      role="button"
      aria-label={t(labelKey)}
      accessibilityHint={noteKey && t(noteKey)}
      disabled={isBusy}
      onPress={onPress}
      style={({ pressed }) => [styles.row, tone === 'money' && styles.money, pressed && styles.pressed]}
    >
      {isBusy ? (
        <ActivityIndicator aria-hidden color={color} />
      ) : (
        <Icon name={icon} size={22} color={tone === 'money' ? colors.success : color} />
      )}
      <View style={styles.texts}>
        <Text style={[styles.label, { color }]}>{t(labelKey)}</Text>
        {noteKey ? <Text style={styles.note}>{t(noteKey)}</Text> : null}
      </View>
      {leadsOn ? <Icon name="chevron-forward" size={20} color={colors.textSecondary} /> : null}
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 48,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
      borderRadius: Radius.md,
      backgroundColor: colors.bgSecondary,
    },
    money: { backgroundColor: colors.moneyActionBg },
    pressed: { opacity: 0.7 },
    texts: { flex: 1 },
    label: boldText(17),
    note: { ...boldText(13), color: colors.textSecondary },
  });
