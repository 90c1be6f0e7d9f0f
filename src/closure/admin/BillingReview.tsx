/*
 * Chooses between three states of billing: the running or finished batch, the list to review
 * before it, or nothing. The flags for this come from the closure's actions, and what is left out
 * or closed goes back through the same closure object.
 */
import { t } from '@/i18n/messages';
import { useCanServerText } from '@/messaging/serverSms';
import type { ClosureDayJob } from '../day/closureData';
import { deliveryOf } from '../review/reviewedJob';
import { ReviewList } from '../review/ReviewList';
import { dayBatchWords, reviewHint } from '../review/batchWords';
import { BatchView } from '../review/BatchView';
import { UnsentInvoices } from '../review/UnsentInvoices';
import type { AdminClosure } from './useAdminClosure';

/** The day's jobs that can be charged or invoiced, and then the batch that does it. */
export function BillingReview({ closure }: { closure: AdminClosure }) {
  const { day, actions, review, closeBatch, headHome } = closure;
  const canText = useCanServerText(true);
  const business = { country: day.businessCountry, accountDefault: day.accountDefault, canText };
  // “share” means that the business can't deliver the invoice itself, by text for instance. The
  // note appears only on jobs to be invoiced, since a charge needs no delivery.
  const isUnreached = (job: ClosureDayJob) => deliveryOf(job, business) === 'share';

  if (actions.showProcessing) {
    return (
      <BatchView {...dayBatchWords(actions)} onHeadHome={headHome} onClose={closeBatch}>
        <UnsentInvoices jobs={actions.unsentJobs} onChange={actions.setUnsentJobs} />
      </BatchView>
    );
  }
  // Tested after the batch, so a batch stays in view even if the review's flag is still set.
  if (!actions.showBulkReview) return null;
  return (
    <ReviewList
      review={review}
      hints={[reviewHint(actions)]}
      leave={{ icon: 'arrow-back', label: t('common.back'), onPress: () => actions.setShowBulkReview(false) }}
      leaveLabel={t('common.back')}
      notesOn={(job, isCharge) => ({ isUnreached: !isCharge && isUnreached(job) })}
      onRemove={review.leaveOut}
    />
  );
}
