import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Field } from '@/app/ui/Field';
import { Icon } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { ManualTime } from './types';

/** Locks the visit at a time that the user types. */
export function ManualTimeSection(props: ManualTime & { disabled: boolean }) {
  const { enabled, text, error, notice, disabled } = props;
  const { label = t('manualTime.label'), hint = t('manualTime.hint') } = props;
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.section}>
      <Pressable
        role="checkbox"
        aria-label={label}
        aria-checked={enabled}
        disabled={disabled}
        onPress={() => props.onToggle()}
        style={({ pressed }) => [styles.row, (pressed || disabled) && styles.dimmed]}
      >
        <Icon
          name={enabled ? 'lock-closed' : 'time-outline'}
          size={22}
          color={enabled ? colors.warningDark : colors.textSecondary}
        />
        <View style={styles.texts}>
          <Text style={styles.title}>{label}</Text>
          <Text style={styles.hint}>{hint}</Text>
        </View>
        <Icon name={enabled ? 'checkbox' : 'square-outline'} size={26} color={colors.textPrimary} />
      </Pressable>
      {enabled ? (
        <View style={styles.entry}>
          <View style={styles.field}>
            <Field
              label={t('manualTime.inputLabel')}
              placeholder={t('manualTime.placeholder')}
              value={text}
              onChangeText={props.onChange}
              editable={!disabled}
              isWrong={!!error}
              autoCapitalize="characters"
              maxLength={12}
              returnKeyType="done"
            />
          </View>
          <Text style={styles.hint}>{t('manualTime.lockHint')}</Text>
          {notice ? <Text style={[styles.hint, styles.notice]}>{notice}</Text> : null}
          <InlineError message={error} />
        </View>
      ) : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    section: { borderRadius: Radius.md, backgroundColor: colors.bgTertiary },
    row: {
      minHeight: 56,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingHorizontal: 14,
      paddingVertical: 10,
    },
    dimmed: { opacity: 0.5 },
    texts: { flex: 1, gap: 2 },
    title: { ...boldText(16), color: colors.textPrimary },
    hint: textStyles(colors).hint,
    notice: { color: colors.warningText },
    entry: { gap: Spacing.sm, paddingHorizontal: 14, paddingBottom: 14 },
    field: { borderRadius: Radius.md, backgroundColor: colors.bgCard },
  });
