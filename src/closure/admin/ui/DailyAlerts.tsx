import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { Section } from '@/app/ui/Section';
import { textStyles, useTextStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { amountText, wholeAmount } from '@/core/money';
import { t } from '@/i18n/messages';
import { skipReasonLabel } from '@/run/cards/cardStatus';
import type { DayClosureJobRow } from '../../day/jobRows';
import type { ReviewedDay } from '../../day/useReviewedDay';
import { Panel } from './Panel';
import { ShiftLine } from './ShiftLine';

interface Props {
  day: ReviewedDay;
  isOpen: boolean;
  onToggle: () => void;
}

export function DailyAlerts({ day, isOpen, onToggle }: Props) {
  const { danger } = useTheme();
  const { outliers, skipped, edited } = day.views;
  const sections = [
    outliers && outliers.highest.price !== outliers.lowest.price ? (
      <Outliers key="outliers" {...outliers} noteCount={day.views.withNotes.length} />
    ) : null,
    skipped.length ? <Skipped key="skipped" jobs={skipped} /> : null,
    edited.length ? <Edited key="edited" jobs={edited} /> : null,
    day.shiftRows.length || day.missingClockIns.length ? <Shifts key="shifts" {...day} /> : null,
  ].filter(Boolean);
  if (!sections.length) return null;
  return (
    <Panel
      title={t('dayClosure.dailyAlerts', { count: sections.length })}
      mark={<Icon name="ellipse" size={10} color={danger} />}
      isOpen={isOpen}
      onToggle={onToggle}
    >
      {sections}
    </Panel>
  );
}

interface OutlierProps {
  highest: DayClosureJobRow;
  lowest: DayClosureJobRow;
  noteCount: number;
}

function Outliers({ highest, lowest, noteCount }: OutlierProps) {
  const words = ({ clientName, serviceType, price }: DayClosureJobRow) => ({
    client: clientName,
    service: serviceType,
    amount: amountText(price),
  });
  return (
    <Section title={t('dayClosure.outlierCheck')}>
      <Line icon="arrow-up">{t('dayClosure.highest', words(highest))}</Line>
      <Line icon="arrow-down">{t('dayClosure.lowest', words(lowest))}</Line>
      {noteCount ? (
        <Line icon="document-text-outline">
          {`${noteCount} ${noteCount === 1 ? 'job' : 'jobs'} with operator notes`}
        </Line>
      ) : null}
    </Section>
  );
}

const Skipped = ({ jobs }: { jobs: DayClosureJobRow[] }) => (
  <Section title={t('dayClosure.skippedJobs', { count: jobs.length })}>
    {jobs.map(({ id, operatorName, clientName, skipReason }) => (
      <Line key={id}>
        {`${operatorName} — ${clientName}`}
        {skipReason ? ` (${skipReasonLabel(skipReason)})` : null}
      </Line>
    ))}
  </Section>
);

function Edited({ jobs }: { jobs: DayClosureJobRow[] }) {
  const texts = useTextStyles();
  return (
    <Section title={t('dayClosure.operatorEdits', { count: jobs.length })}>
      {jobs.map(({ id, editedBy, clientName, serviceType, price, editReason }) => (
        <View key={id}>
          <Text style={texts.label}>{editedBy}</Text>
          <Text style={texts.body}>{[clientName, serviceType, wholeAmount(price)].join(' — ')}</Text>
          <Text style={texts.hint}>{`"${editReason ?? ''}"`}</Text>
        </View>
      ))}
    </Section>
  );
}

const Shifts = ({ shiftRows, missingClockIns }: ReviewedDay) => (
  <Section title={t('dayClosure.shifts')}>
    {shiftRows.map((shift) => (
      <ShiftLine key={shift.userId} shift={shift} />
    ))}
    {missingClockIns.map(({ opId, name }) => (
      <Line key={opId} icon="warning-outline">
        {t('dayClosure.noClockIn', { name })}
      </Line>
    ))}
  </Section>
);

function Line({ icon, children }: { icon?: IconName; children: ReactNode }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.line}>
      {icon ? <Icon name={icon} size={18} color={styles.text.color} /> : null}
      <Text style={styles.text}>{children}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    line: { flexDirection: 'row', gap: Spacing.sm },
    text: { ...textStyles(colors).body, flex: 1 },
  });
