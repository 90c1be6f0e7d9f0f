import { Text } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { Notice } from '@/app/ui/Notice';
import { useTextStyles } from '@/app/ui/textStyles';
import { t, tPlural } from '@/i18n/messages';
import { dayLabel } from '../dayLabel';
import { MAX_CASCADE_DAYS } from '../pushAlong';
import type { PushAlongPlan } from '../types';
import { nameOf } from '../summaries';
import { Bullets } from './Bullets';

export interface PushedListProps {
  showsPushed: boolean;
  onShowPushed: (shows: boolean) => void;
}

/** What pushing along does to the jobs of the following days. */
export function PushAlongDetail({
  plan,
  showsPushed,
  onShowPushed,
}: PushedListProps & { plan: PushAlongPlan }) {
  const { pushed, fixedStay, overfull } = plan;
  const texts = useTextStyles();
  const days = tPlural('phaseM1.dayCount', new Set(pushed.map(({ job }) => job.scheduled_date)).size);
  const lines = [
    ...pushed.map(({ job, toDate }) =>
      t('phaseM1.pushLine', {
        name: nameOf(job),
        from: dayLabel(job.scheduled_date ?? ''),
        to: dayLabel(toDate),
      }),
    ),
    ...fixedStay.map((job) =>
      t('phaseM1.pushStayLine', { name: nameOf(job), date: dayLabel(job.scheduled_date ?? '') }),
    ),
  ];
  return (
    <>
      <Text style={texts.body}>
        {pushed.length ? tPlural('phaseM1.pushOthers', pushed.length, { days }) : t('phaseM1.pushNoOthers')}
      </Text>
      {fixedStay.length ? (
        <Text style={texts.body}>{tPlural('phaseM1.pushFixedStay', fixedStay.length)}</Text>
      ) : null}
      {overfull.map((day) => (
        <Notice key={day} tone="warning" text={t('phaseM1.pushOverfull', { date: dayLabel(day) })} />
      ))}
      {lines.length ? (
        <LinkButton
          label={t(showsPushed ? 'phaseM1.hideList' : 'phaseM1.showList')}
          onPress={() => onShowPushed(!showsPushed)}
        />
      ) : null}
      {showsPushed ? <Bullets lines={lines} /> : null}
      <Text style={texts.hint}>{t('phaseM1.pushAlongDetail', { max: MAX_CASCADE_DAYS })}</Text>
    </>
  );
}
