import { memo, useState } from 'react';
import { resolveBusinessTz } from '@/core/businessDay';
import { getCachedBusinessId, getCachedCountry } from '@/core/identity';
import { useHasOperators } from '@/app/useHasOperators';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import { isClosed as isJobClosed } from '../../cards/jobAction';
import { useOptionsRequest } from '../../cards/useOptionsRequest';
import { WorkCard } from '../../cards/WorkCard';
import { fromHomeJob, type WorkItem } from '../../cards/workItem';
import type { AcceptedBreak } from '@/timer/breaks';
import type { JobTimeVisit } from '@/jobs/times/recordedVisits';
import type { CardSize } from '../../cards/cardSize';
import type { HomeJob } from '../types';
import { siteTimeText } from './siteTimeText';
import { FullStop } from './ui/FullStop';
import { type StopSheet, StopSheets } from './ui/StopSheets';

export interface RouteJobCardProps {
  item: HomeJob;
  /** Its place in the list, from 0. */
  index: number;
  /** Only "line" has a look of its own. */
  cardSize?: CardSize;
  onComplete: () => void;
  onUncomplete?: () => void;
  /** With one of `SKIP_REASONS`. */
  onSkip: (reason: string) => void;
  onEdit?: () => void;
  onMap?: () => void;
  onTimeReview?: () => void;
  automaticVisits?: readonly JobTimeVisit[];
  acceptedTimerBreaks?: readonly AcceptedBreak[];
  /** The host's clock in milliseconds. A running timer shows a new time only when this changes. */
  nowTick?: number;
  photoCount?: number;
  /** Each new value opens the card's options, the first one too. */
  openOptionsRequest?: string | number | null;
  onOptionsOpened?: () => void;
  currencySymbol?: string;
  /** Not used: the card is the same without a network. */
  isOffline?: boolean;
}

/** One of a day's many short stops: one tap marks it done. The card saves photos, and its host does the rest. */
export const RouteJobCard = memo(function RouteJobCard(props: RouteJobCardProps) {
  const { item, onComplete, onUncomplete, onMap, onTimeReview, openOptionsRequest } = props;
  useLanguage();
  useHasOperators();
  const [sheet, setSheet] = useState<StopSheet | null>(null);
  const openOptions = () => setSheet('options');
  useOptionsRequest(openOptionsRequest, openOptions, props.onOptionsOpened);

  const isLine = props.cardSize === 'line';
  const isClosed = isJobClosed(item);
  const timeText = siteTimeText(item, {
    visits: props.automaticVisits,
    breaks: props.acceptedTimerBreaks,
    businessId: getCachedBusinessId(),
    zone: resolveBusinessTz(),
    now: props.nowTick,
  });

  return (
    <>
      {isLine ? (
        <WorkCard
          model={lineOf(item, isClosed, props.photoCount)}
          size="line"
          listContext="home"
          onPress={openOptions}
          onPrimary={isClosed ? onUncomplete : onComplete}
          onAddressPress={onMap}
          onTimePress={timeText ? onTimeReview : undefined}
        />
      ) : (
        <FullStop
          job={item}
          place={props.index + 1}
          isClosed={isClosed}
          currencySymbol={props.currencySymbol ?? getCurrencySymbol(getCachedCountry())}
          timeText={timeText}
          onComplete={onComplete}
          onUncomplete={onUncomplete}
          onAskSkip={() => setSheet('skip')}
          onOptions={openOptions}
          onMap={onMap}
          onTimeReview={onTimeReview}
        />
      )}
      <StopSheets
        job={item}
        open={sheet}
        onOpen={setSheet}
        offersSkip={isLine && !isClosed}
        onSkip={props.onSkip}
        onEdit={props.onEdit}
        onTimeReview={onTimeReview}
      />
    </>
  );
});

function lineOf(job: HomeJob, isClosed: boolean, photoCount?: number): WorkItem {
  const model = fromHomeJob(job, false, photoCount);
  const primary = isClosed ? 'restore' : 'done';
  return {
    ...model,
    status: { ...model.status, primary, primaryLabel: t(isClosed ? 'common.undo' : 'common.done') },
  };
}
