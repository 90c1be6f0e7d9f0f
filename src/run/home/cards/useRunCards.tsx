import { type ReactElement, useMemo } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { canChargeCards, getCachedCountry } from '@/core/identity';
import { getCurrencySymbol } from '@/i18n/tax';
import { isToDo } from '@/jobs/status';
import { JobCard } from '../../cards/jobCard/JobCard';
import type { JobCardCallbacks, JobCardProps } from '../../cards/jobCard/types';
import type { JobTimes } from '@/timer/useJobTimes';
import type { CardSize } from '../../cards/cardSize';
import { isRouteStop } from '@/scheduling/runOrder';
import { HOME_NEW_LAYOUT } from '../layout';
import { isHeadingRow, type RunRow } from '@/scheduling/dayRun';
import type { HomeScope } from '../scope';
import type { HomeJob } from '../types';
import {
  type CardHostActions,
  type CurrentHome,
  jobCardCallbacks,
  routeStopCallbacks,
} from './cardCallbacks';
import { RouteJobCard, type RouteJobCardProps } from './RouteJobCard';
import { SectionHeading } from './ui/SectionHeading';

export interface RunCardsInput extends CardHostActions {
  /** The size for the shown tab. */
  cardSize: CardSize;
  /** By job id. */
  photoCounts: Readonly<Record<string, number>>;
  jobTimes: Pick<JobTimes, 'byJob' | 'byJobTimer' | 'now'>;
  /** In milliseconds; moves on while a job is running. */
  minuteTick: number;
}

/** Each new `optionsToken` opens the card's options. */
export interface RunCards {
  /** Renders a row of the pending list: a heading or a job's card. */
  renderRow: (row: RunRow, index: number, optionsToken?: number) => ReactElement;
  renderRouteStop: (job: HomeJob, index: number, optionsToken?: number) => ReactElement;
  /** For the completed and the skipped jobs, route stops too. */
  renderJobCard: (job: HomeJob, optionsToken?: number) => ReactElement;
}

export function useRunCards(scope: HomeScope, input: RunCardsInput): RunCards {
  const { navigation } = scope;
  const { isOffline, highVolumeServiceTypes } = scope.data;
  const { cardSize, photoCounts } = input;
  const { byJob, byJobTimer, now } = input.jobTimes;
  const nowTick = Math.max(input.minuteTick, now);
  const canCharge = canChargeCards();
  const currencySymbol = getCurrencySymbol(getCachedCountry());
  const current = useStableCallback(() => ({ ...scope, ...input }));

  return useMemo(() => {
    const shared = (item: HomeJob, openOptionsRequest?: number) => ({
      current,
      item,
      isOffline,
      nowTick,
      openOptionsRequest,
      photoCount: photoCounts[item.id] ?? 0,
      automaticVisits: byJob.get(item.id),
      acceptedTimerBreaks: byJobTimer.get(item.id),
    });
    const renderJobCard: RunCards['renderJobCard'] = (job, token) => (
      <WiredJobCard
        {...shared(job, token)}
        cardSize={HOME_NEW_LAYOUT ? cardSize : 'full'}
        navigation={navigation}
        canCharge={canCharge}
      />
    );
    const renderRouteStop: RunCards['renderRouteStop'] = (job, index, token) => (
      <WiredRouteStop
        {...shared(job, token)}
        index={index}
        cardSize={cardSize}
        currencySymbol={currencySymbol}
      />
    );
    const renderRow: RunCards['renderRow'] = (row, index, token) => {
      if (isHeadingRow(row)) return <SectionHeading title={row.title} />;
      const isStop = isToDo(row) && isRouteStop(row, highVolumeServiceTypes);
      return isStop ? renderRouteStop(row, index, token) : renderJobCard(row, token);
    };
    return { renderRow, renderRouteStop, renderJobCard };
  }, [
    current,
    isOffline,
    nowTick,
    photoCounts,
    byJob,
    byJobTimer,
    cardSize,
    navigation,
    canCharge,
    currencySymbol,
    highVolumeServiceTypes,
  ]);
}

// Each changed prop renders a card again, so its callbacks are kept between renders.

interface Wiring {
  current: CurrentHome;
  item: HomeJob;
}

type JobCardInputs = Omit<JobCardProps, keyof JobCardCallbacks> & Wiring & { canCharge: boolean };

function WiredJobCard({ current, canCharge, ...card }: JobCardInputs) {
  const callbacks = useMemo(
    () => jobCardCallbacks(current, card.item, canCharge),
    [current, card.item, canCharge],
  );
  return <JobCard {...card} {...callbacks} />;
}

type RouteStopInputs = Omit<RouteJobCardProps, 'onComplete' | 'onSkip'> & Wiring;

function WiredRouteStop({ current, ...card }: RouteStopInputs) {
  const callbacks = useMemo(() => routeStopCallbacks(current, card.item), [current, card.item]);
  return <RouteJobCard {...card} {...callbacks} />;
}
