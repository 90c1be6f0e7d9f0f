import { humanizeDbError } from '@/core/dbErrors';
import { createJobOffline } from '@/core/offline/writers';
import { t, tInEnglish } from '@/i18n/messages';
import type { PushNotice } from '@/core/notices';
import type { QuickAddOrderReceipt } from './records/orderReceipt';
import type { Wizard } from './types';

/** Why a booking wasn't saved, in the owner's words. */
export function friendlyError(text: string): string {
  if (text.includes('jobs_frequency_check')) return t('quickAdd.invalidFrequency');
  if (text.includes('duplicate key')) return t('quickAdd.duplicateJobForDate');
  return humanizeDbError(text, t('quickAdd.saveJobFailed'));
}

/** The notice for the member who gets the new job. */
export function crewJobAdded(client: string | null | undefined, service: string, date: string): PushNotice {
  const params = { client: client || t('term.client'), service, date };
  return {
    titleKey: 'push.newJobTitle',
    bodyKey: 'push.jobLine',
    params,
    fallbackTitle: tInEnglish('push.newJobTitle'),
    fallbackBody: tInEnglish('push.jobLine', params),
  };
}

/** Queues the offline note's id with the job: the replay removes the note once the job is saved. */
export const queueJobFromBooking = (w: Wizard, job: Parameters<typeof createJobOffline>[0]) =>
  createJobOffline(job, w.store.get().bushNoteId ?? undefined);

export function rememberOrderReceipt(w: Wizard, orderReceipt: QuickAddOrderReceipt | null): void {
  w.store.set(orderReceipt ? { orderReceipt } : { orderReceipt, recoveryDismissable: false });
}
