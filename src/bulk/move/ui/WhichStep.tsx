import { Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { LinkButton } from '@/app/ui/LinkButton';
import { SheetContent } from '@/app/ui/SheetContent';
import { useTextStyles } from '@/app/ui/textStyles';
import { useTheme } from '@/app/ui/theme';
import { t, tPlural } from '@/i18n/messages';
import { dayLabel } from '../dayLabel';
import { hoursOf } from '../summaries';
import type { MoveJobsFlowState } from '../useMoveJobsFlow';
import { JobRow } from './JobRow';

export function WhichStep({ flow, scopeLabel }: { flow: MoveJobsFlowState; scopeLabel?: string }) {
  const texts = useTextStyles();
  const { warningText } = useTheme();
  const { jobs } = flow;
  const selected = flow.tickedJobs.length;
  const day = { date: dayLabel(flow.date), hours: hoursOf(jobs) };
  const summary = scopeLabel
    ? tPlural('calendar.pendingJobsSummaryScoped', jobs.length, { ...day, scope: scopeLabel })
    : tPlural('calendar.pendingJobsSummary', jobs.length, day);
  return (
    <SheetContent
      footer={
        <>
          <Text style={[texts.hint, !selected && { color: warningText }]}>
            {t('phaseM1.whichCount', { selected, total: jobs.length })}
          </Text>
          <Button label={t('common.next')} disabled={!selected} onPress={() => flow.goStep(1)} />
        </>
      }
    >
      <Text role="heading" style={texts.heading}>
        {t('phaseM1.whichTitle')}
      </Text>
      {jobs.length ? (
        <View>
          <Text style={texts.quiet}>{summary}</Text>
          <LinkButton
            label={t(flow.allTicked ? 'phaseB2.deselectAll' : 'phaseB2.selectAll')}
            onPress={flow.toggleAll}
          />
          {jobs.map((job) => (
            <JobRow
              key={job.id}
              job={job}
              isTicked={flow.ticked.has(job.id)}
              onPress={() => flow.toggle(job.id)}
            />
          ))}
        </View>
      ) : (
        <Text style={texts.quiet}>{t('phaseM1.noPending', day)}</Text>
      )}
    </SheetContent>
  );
}
