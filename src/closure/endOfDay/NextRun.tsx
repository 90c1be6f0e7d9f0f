import { Section } from '@/app/ui/Section';
import { capitalized } from '@/i18n/capitalized';
import { dayInWords } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t, tPlural } from '@/i18n/messages';
import type { NextRunJob } from '../day/closureData';
import { StepRow } from './StepRow';

interface Props {
  /** Null when no day of the coming week has work */
  date: string | null;
  jobs: readonly NextRunJob[];
  onNotify: (date: string) => void;
}

/** Shows the next day with work, and whether the clients who have an e-mail address were told about their visits. */
export function NextRun({ date, jobs, onNotify }: Props) {
  return (
    <Section title={t('endOfDay.nextRun')}>
      {date ? (
        <RunRow date={date} jobs={jobs} onNotify={() => onNotify(date)} />
      ) : (
        <StepRow tone="primary" icon="calendar-outline" title={t('dayClosure.noUpcomingJobs')} />
      )}
    </Section>
  );
}

function RunRow({
  date,
  jobs,
  onNotify,
}: {
  date: string;
  jobs: readonly NextRunJob[];
  onNotify: () => void;
}) {
  const asked = jobs.filter(({ clients }) => clients?.email);
  const confirmed = asked.filter(({ day_told_at }) => day_told_at).length;
  const areAllConfirmed = confirmed === asked.length;
  const progress = areAllConfirmed
    ? t('dayClosure.allConfirmed')
    : t('dayClosure.confirmedOf', { confirmed, total: asked.length });
  return (
    <StepRow
      tone="primary"
      icon="calendar-outline"
      title={tPlural('endOfDay.nextRunJobs', jobs.length, {
        day: capitalized(dayInWords(date, { weekday: 'long' }, getDateLocale())),
      })}
      detail={asked.length ? progress : undefined}
      action={areAllConfirmed ? undefined : t('endOfDay.notify')}
      onPress={onNotify}
    />
  );
}
