/*
 * Lets the user tick the jobs to work on, with one row per job and a link that ticks or clears
 * them all. The ticks live in `flow`, which the rows and the link update, and the count and the
 * Next button follow from them. With no jobs for the day, a short message takes the place of the
 * list.
 */
import { Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { LinkButton } from '@/app/ui/LinkButton';
import { SheetContent } from '@/app/ui/SheetContent';
import { useTextStyles } from '@/app/ui/textStyles';
import { useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { dayLabel } from '../../move/dayLabel';
import type { Worker } from '../types';
import type { AssignJobsFlowState } from '../useAssignJobsFlow';
import { CrewJobRow } from './CrewJobRow';

interface Props {
  flow: AssignJobsFlowState;
  date: string;
  /**
   * Sets only the introductory line here: with a worker it names them, without one it uses the
   * general wording.
   */
  fromWorker?: Worker;
}

export function WhichStep({ flow, date, fromWorker }: Props) {
  const texts = useTextStyles();
  const colors = useTheme();
  // At 0 the count turns to the warning colour and Next is disabled, so the next step can't be
  // reached from here without a job.
  const selected = flow.tickedJobs.length;
  // The count is hidden when there are no jobs, as "0 of 0" would add nothing to the message.
  return (
    <SheetContent
      footer={
        <>
          {flow.jobs.length ? (
            <Text style={[texts.hint, { color: selected ? colors.successText : colors.warningText }]}>
              {t('assignJobs.whichCount', { selected, total: flow.jobs.length })}
            </Text>
          ) : null}
          <Button label={t('common.next')} disabled={!selected} onPress={() => flow.goStep(1)} />
        </>
      }
    >
      <Text role="heading" style={texts.heading}>
        {t('assignJobs.whichTitle')}
      </Text>
      {flow.jobs.length ? (
        <View>
          <Text style={texts.quiet}>
            {fromWorker ? t('assignJobs.whichFrom', { name: fromWorker.name }) : t('assignJobs.whichNone')}
          </Text>
          <LinkButton
            label={t(flow.allTicked ? 'phaseB2.deselectAll' : 'phaseB2.selectAll')}
            onPress={flow.toggleAll}
          />
          {flow.jobs.map((job) => (
            <CrewJobRow key={job.id} job={job} flow={flow} />
          ))}
        </View>
      ) : (
        <Text style={texts.quiet}>{t('assignJobs.noPending', { date: dayLabel(date) })}</Text>
      )}
    </SheetContent>
  );
}
