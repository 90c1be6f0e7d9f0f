import { StyleSheet, Text, View } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Field } from '@/app/ui/Field';
import { LinkButton } from '@/app/ui/LinkButton';
import { MonthCalendar } from '@/app/ui/MonthCalendar';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { type EndEntries, NO_END } from './endEntries';

interface Props {
  entries: EndEntries;
  onChange: (change: Partial<EndEntries>) => void;
  /** The text "Until …" for the chosen day. */
  untilText: (day: string) => string;
}

/** When a series stops. Shows only a link until the user wants an end. */
export function SeriesEndFields({ entries, onChange, untilText }: Props) {
  const styles = useThemedStyles(makeStyles);
  if (!entries.hasEnd) {
    return <LinkButton label={t('quickAdd.endCondition')} onPress={() => onChange({ hasEnd: true })} />;
  }
  return (
    <View style={styles.panel}>
      <ChipRow>
        {(['after_visits', 'until_date'] as const).map((endType) => (
          <Chip
            key={endType}
            label={t(endType === 'after_visits' ? 'quickAdd.afterVisits' : 'quickAdd.untilDate')}
            selected={endType === entries.endType}
            onPress={() => onChange({ endType })}
          />
        ))}
      </ChipRow>
      {entries.endType === 'after_visits' ? (
        <View style={styles.row}>
          <Text style={styles.text}>{t('quickAdd.after')}</Text>
          <View style={styles.count}>
            <Field
              label={t('quickAdd.afterVisits')}
              placeholder={t('quickAdd.exampleTen')}
              inputMode="numeric"
              maxLength={4}
              value={entries.endVisits}
              onChangeText={(endVisits) => onChange({ endVisits })}
            />
          </View>
          <Text style={styles.text}>{t('quickAdd.visits')}</Text>
        </View>
      ) : (
        <>
          <Text style={[styles.text, !entries.endDate && styles.muted]}>
            {entries.endDate ? untilText(entries.endDate) : t('quickAdd.pickEndDate')}
          </Text>
          <View style={styles.calendar}>
            <MonthCalendar selected={entries.endDate} onSelect={(endDate) => onChange({ endDate })} />
          </View>
        </>
      )}
      <ChipRow>
        <Chip tone="danger" label={t('quickAdd.removeEndCondition')} onPress={() => onChange(NO_END)} />
      </ChipRow>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      gap: Spacing.md,
      padding: Spacing.md,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
    },
    row: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: Spacing.sm },
    count: { width: 88 },
    // The calendar needs the panel's whole width.
    calendar: { margin: -Spacing.md },
    text: { fontSize: 16, lineHeight: 22, color: colors.textPrimary },
    muted: { color: colors.textSecondary },
  });
