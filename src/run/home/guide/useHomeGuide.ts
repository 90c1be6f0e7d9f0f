/*
 * Joins the stored progress of the first-job guide to the jobs loaded for the home screen. Effects
 * watch the guided job and report to the guide when it is completed, invoiced or paid, while the
 * returned functions serve the buttons of the guide's card. The job can be found only among the
 * loaded jobs, so several actions first lead to its day. The bank and mileage offers are passed
 * along for when the guide is inactive.
 */
import { useEffect, useEffectEvent } from 'react';
import { useOnScreenReturn } from '@/app/useScreenLoad';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { isOwnerOrOffice, isOffice } from '@/core/identity';
import { t } from '@/i18n/messages';
import { useMileageOffer } from '@/mileage/offer/useMileageOffer';
import { useBankFeedOffer } from './bankOffer';
import { BULK_IMPORT_NUDGE_BELOW } from '@/app/firstRun/firstRun';
import { useFirstJobGuide } from '@/app/firstRun/guide';
import { completeForGuide, invoiceJob } from '../cards/completion';
import { toastFailure } from '../cards/toastFailure';
import type { HomeScope } from '../scope';
import { readDay } from '../viewedDay';
import { fetchGuideClient, type GuideClient } from './guideData';
import { guideAwaitsInvoice, guideJobAmong, isInvoiceOut, isPaidUnbilled } from './guideRules';

export interface GuideNeeds {
  /** The route's `startFirstJobGuide`. */
  start?: boolean;
  /** Null until they are counted. */
  activeClientCount: number | null;
  showDay: (day: string) => void;
  openAddClient: () => void;
  openBooking: (client?: GuideClient) => void;
}

export type HomeGuide = ReturnType<typeof useHomeGuide>;

/** Walks a new owner through their first job, and then offers what else they might use. */
export function useHomeGuide(scope: HomeScope, needs: GuideNeeds) {
  const { data, navigation } = scope;
  const { start, activeClientCount } = needs;
  // Office staff get no id here, so the guide and both offers run without a user for them.
  const ownerId = isOffice() ? undefined : data.userProfile?.id;
  const guide = useFirstJobGuide(ownerId, start);
  const bankOffer = useBankFeedOffer(ownerId);
  const mileageOffer = useMileageOffer(ownerId, data.userProfile?.country);
  useOnScreenReturn(mileageOffer.recheck);
  const { ready, active, progress } = guide;
  const job = guideJobAmong(data.rawJobs, progress);

  useEffect(() => {
    // Clears the route's parameter once the guide is ready, so that the same request doesn't stay
    // on the route. Clearing it earlier could take `start` away before the guide has used it.
    if (ready && start !== undefined) navigation.setParams({ startFirstJobGuide: undefined });
  }, [ready, start, navigation]);

  const showGuideDay = useStableCallback(() => {
    const day = progress.date && readDay(progress.date, scope.tzid);
    if (day) needs.showDay(day);
  });
  const isBooked = active && progress.stage === 'booked';
  // Either the booked date or a falsy value. The effect depends on it, so the view jumps to the
  // job's day when the booking or its date changes, not on each render, and the owner can then
  // look at other days.
  const bookedFor = isBooked && progress.date;
  useEffect(() => {
    if (bookedFor) showGuideDay();
  }, [bookedFor, showGuideDay]);

  const isBilled = active && guideAwaitsInvoice(progress) && !!job && isInvoiceOut(job);
  // The effect event sees the latest `guide` without being a dependency. The effect therefore runs
  // when `isBilled` changes, and not whenever `guide` is a new object.
  const onBilled = useEffectEvent(() => guide.invoiceSent());
  useEffect(() => {
    if (isBilled) onBilled();
  }, [isBilled]);

  // A completed job whose invoice is already out counts as billed only. Without `!isBilled`, both
  // effects would report in the same render and compete over the next stage.
  const isJobDone = isBooked && !isBilled && job?.status === 'completed';
  const onJobDone = useEffectEvent(guide.jobCompleted);
  useEffect(() => {
    if (isJobDone) onJobDone();
  }, [isJobDone]);

  // A payment without an invoice matters only in these two stages. In 'booked', completing the job
  // comes first.
  const asksForInvoice = active && (progress.stage === 'review' || progress.stage === 'send');
  const isPaid = asksForInvoice && !!job && isPaidUnbilled(job);
  const onPaid = useEffectEvent(guide.jobPaid);
  useEffect(() => {
    if (isPaid) onPaid();
  }, [isPaid]);

  async function continueFirstJob(): Promise<void> {
    if (progress.stage === 'client' && !activeClientCount) return needs.openAddClient();
    let client;
    try {
      if (progress.clientId && ownerId) client = await fetchGuideClient(ownerId, progress.clientId);
    } catch {
      scope.setNotice(t('firstRun.guideLoadError'));
    }
    // The booking opens in any case. It starts without a client if none was chosen, if the chosen
    // one is archived or deleted, or if loading failed, and in the last case the notice says so.
    needs.openBooking(client ?? undefined);
  }

  return {
    ...guide,
    hasNoClients: activeClientCount === 0,
    /** False while the guided job isn't known, as on another day. */
    isOneOff: !!job && !job.frequency,
    /** So few clients that importing a list is worth offering. */
    offersImport:
      isOwnerOrOffice() && activeClientCount !== null && activeClientCount < BULK_IMPORT_NUDGE_BELOW,
    bankOffer,
    mileageOffer,
    continueFirstJob,
    // The job is known only while its day is viewed: the first tap leads there.
    markJobDone: () => (job ? void completeForGuide(scope, job).catch(toastFailure) : showGuideDay()),
    openInvoice: () => {
      // As with marking the job done, the first tap only shows the day if the job isn't loaded; a
      // second tap can then open the invoice.
      if (!job) return showGuideDay();
      void invoiceJob(scope, job);
      guide.invoiceReviewed();
    },
    /** Call it when the invoice wizard has sent an invoice, whichever job it is for. */
    invoiceDelivered: (jobId: string) => {
      // The stored id wins, and the job found by day and client stands in if there is none. If
      // neither is known, the comparison with `jobId` fails and the guide stays where it is.
      if (active && guideAwaitsInvoice(progress) && jobId === (progress.jobId ?? job?.id))
        guide.invoiceSent();
    },
    openClientsImport: (source: 'home_guide' | 'quick_add') =>
      navigation.navigate('Clients', { openImport: source }),
  };
}
