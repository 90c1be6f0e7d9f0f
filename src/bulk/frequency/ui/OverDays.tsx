import { Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { t, tPlural } from '@/i18n/messages';
import { dayLabel } from '../../move/dayLabel';
import { dayNumber } from '../dayNumbers';
import { jobsOnDay } from '../planChange';
import { clientName, dayLine } from '../texts';
import type { FrequencyChangeCandidate, FrequencyChangeDayLoad, FrequencyChangePlan } from '../types';
import type { ChangeFrequencyFlowState } from '../useChangeFrequencyFlow';
import { ChoiceRow } from './parts';
import { useSheetStyles } from './styles';

const DAYS_SHOWN = 5;
const JOBS_A_DAY = 4;
const OFFERS_A_JOB = 2;

const offersOn = (plan: FrequencyChangePlan, day: FrequencyChangeDayLoad) =>
  jobsOnDay(plan, day)
    .slice(0, JOBS_A_DAY)
    .flatMap(({ candidate, options, plannedDate }) =>
      options
        .filter((date) => date !== plannedDate)
        .slice(0, OFFERS_A_JOB)
        .map((date) => ({ candidate, date })),
    );

function offerLabel(series: FrequencyChangeCandidate, date: string): string {
  const words = { name: clientName(series), date: dayLabel(date) };
  if (!series.last_done_date) return t('changeFrequency.moveInstead', words);
  const days = dayNumber(date) - dayNumber(series.last_done_date);
  return t('changeFrequency.moveInsteadGap', { ...words, days });
}

/** The days that the plan overfills, with other dates for the jobs on them. */
export function OverDays({ flow, plan }: { flow: ChangeFrequencyFlowState; plan: FrequencyChangePlan }) {
  const styles = useSheetStyles();
  return (
    <View style={styles.warningBox}>
      <Text style={styles.warningLabel}>{tPlural('changeFrequency.overTitle', plan.overDays.length)}</Text>
      {plan.overDays.slice(0, DAYS_SHOWN).map((day) => (
        <View key={day.date + day.person} style={styles.group}>
          <Text style={styles.warning}>{dayLine(day, flow.nameOf)}</Text>
          {offersOn(plan, day).map(({ candidate, date }) => (
            <Button
              key={candidate.head_job_id + date}
              variant="info"
              label={offerLabel(candidate, date)}
              disabled={flow.busy}
              onPress={() => flow.chooseDate(candidate.head_job_id, date)}
            />
          ))}
        </View>
      ))}
      <ChoiceRow
        role="checkbox"
        title={t('changeFrequency.overAck')}
        checked={flow.overAck}
        onPress={() => flow.setOverAck(!flow.overAck)}
      />
    </View>
  );
}
