import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Field } from '@/app/ui/Field';
import { LinkButton } from '@/app/ui/LinkButton';
import { MonthCalendar } from '@/app/ui/MonthCalendar';
import { Section } from '@/app/ui/Section';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import type { Tone } from '@/app/ui/tones';
import { frequencyLabel, t } from '@/i18n/messages';
import { type Frequency, MORE_FREQUENCIES, PRIMARY_FREQUENCIES } from '../../frequencies';
import type { JobEditor } from '../useJobEditor';

/** How often the job comes, and when that ends. */
export function RepeatSection({ editor }: { editor: JobEditor }) {
  const { edit, change } = editor;
  const [isMore, setMore] = useState(false);
  const chip = (tone?: Tone) => (frequency: Frequency) => {
    const isChosen = frequency === edit.frequency;
    return (
      <Chip
        key={frequency}
        tone={tone}
        label={frequencyLabel(frequency)}
        selected={isChosen}
        onPress={() => change({ frequency: isChosen ? null : frequency })}
      />
    );
  };
  return (
    <Section title={t('jobCard.frequencySectionLabel')}>
      <ChipRow label={t('jobCard.frequencySectionLabel')}>
        {PRIMARY_FREQUENCIES.map(chip())}
        <Chip label={t(isMore ? 'jobCard.freqLess' : 'jobCard.freqMore')} onPress={() => setMore(!isMore)} />
      </ChipRow>
      {isMore ? <ChipRow>{MORE_FREQUENCIES.map(chip('warning'))}</ChipRow> : null}
      {edit.frequency ? <EndCondition editor={editor} /> : null}
    </Section>
  );
}

function EndCondition({ editor: { edit, change } }: { editor: JobEditor }) {
  const styles = useThemedStyles(makeStyles);
  if (!edit.hasEnd) {
    return <LinkButton label={t('quickAdd.endCondition')} onPress={() => change({ hasEnd: true })} />;
  }
  return (
    <View style={styles.panel}>
      <ChipRow>
        {(['after_visits', 'until_date'] as const).map((endType) => (
          <Chip
            key={endType}
            label={t(endType === 'after_visits' ? 'quickAdd.afterVisits' : 'quickAdd.untilDate')}
            selected={endType === edit.endType}
            onPress={() => change({ endType })}
          />
        ))}
      </ChipRow>
      {edit.endType === 'after_visits' ? (
        <View style={styles.row}>
          <Text style={styles.text}>{t('quickAdd.after')}</Text>
          <View style={styles.count}>
            <Field
              label={t('quickAdd.afterVisits')}
              placeholder={t('quickAdd.exampleTen')}
              inputMode="numeric"
              maxLength={4}
              value={edit.endVisits}
              onChangeText={(endVisits) => change({ endVisits })}
            />
          </View>
          <Text style={styles.text}>{t('quickAdd.visits')}</Text>
        </View>
      ) : (
        <>
          <Text style={styles.text}>
            {edit.endDate ? t('jobCard.until', { date: inWords(edit.endDate) }) : t('quickAdd.pickEndDate')}
          </Text>
          <MonthCalendar selected={edit.endDate} onSelect={(endDate) => change({ endDate })} />
        </>
      )}
      <ChipRow>
        <Chip
          tone="danger"
          label={t('quickAdd.removeEndCondition')}
          onPress={() => change({ hasEnd: false, endVisits: '', endDate: '' })}
        />
      </ChipRow>
    </View>
  );
}

/** As the phone writes dates. */
const inWords = (day: string): string =>
  new Intl.DateTimeFormat(undefined, {
    weekday: 'short',
    day: 'numeric',
    month: 'short',
    year: 'numeric',
    timeZone: 'UTC',
  }).format(new Date(day));

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      gap: Spacing.md,
      padding: Spacing.md,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
    },
    row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    count: { width: 88 },
    text: { fontSize: 16, lineHeight: 22, color: colors.textPrimary },
  });
