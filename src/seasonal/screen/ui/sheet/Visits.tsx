import { useState } from 'react';
import { LinkButton } from '@/app/ui/LinkButton';
import { useTheme } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { getBusinessToday } from '@/core/businessDay';
import { t } from '@/i18n/messages';
import { visitDate } from '../../../format';
import type { SeasonalAgreement, SeasonalVisit } from '../../../types';
import { SeasonBar } from '../SeasonBar';
import { Line, Panel } from './Panel';
import { visitState } from './states';

const FIRST_SHOWN = 6;

export function Visits({ agreement }: { agreement: SeasonalAgreement }) {
  const colors = useTheme();
  const [showsAll, setShowsAll] = useState(false);
  const { visits, visitsCompleted: done, totalVisits: total } = agreement;
  const today = getBusinessToday();
  return (
    <Panel title={t('seasonals.visitsTitle', { done, total })}>
      <SeasonBar agreement={agreement} />
      <Line label={t('seasonals.nextVisit')} value={dayOf(agreement.nextVisit)} />
      <Line label={t('seasonals.lastVisit')} value={dayOf(agreement.lastVisit)} />
      {visits.slice(0, showsAll ? visits.length : FIRST_SHOWN).map((visit) => {
        const [text, tone] = visitState(visit, today);
        return (
          <Line key={visit.id} label={dayOf(visit)} value={text} color={toneColors(colors, tone).color} />
        );
      })}
      {visits.length > FIRST_SHOWN ? (
        <LinkButton
          icon={showsAll ? 'chevron-up' : 'chevron-down'}
          label={
            showsAll ? t('seasonals.showFewerVisits') : t('seasonals.showAllVisits', { count: visits.length })
          }
          onPress={() => setShowsAll(!showsAll)}
        />
      ) : null}
    </Panel>
  );
}

const dayOf = (visit: SeasonalVisit | null): string => visitDate(visit?.scheduled_date) || '—';
