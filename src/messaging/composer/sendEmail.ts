/*
 * Sends the composer's e-mails in one of two ways: through the backend's queue, or as a draft in
 * the phone's mail app. sendEmail moves the store from `ready` to `sending`, runs its remaining
 * checks and the question in turn, and goes back to `ready` if one of them stops it. Booking
 * notices are then queued per visit in batches, a free message per client in one call. Both yield
 * a ComposerResult for showResult.
 */
import { loadPropertyBillingsStrict } from '@/clients/properties/propertyBilling';
import { piecesOf } from '@/core/piecesOf';
import { t, tPlural } from '@/i18n/messages';
import { mayBeOnline } from '@/core/connection';
import { links } from '@/platform/links';
import { MOST_IN_BATCH } from '../../../supabase/functions/_shared/mail/wire';
import { queueForAll } from '../notify/bulkEmail';
import { canQueueEmail, needsPropertyEmailHandoff } from '../notify/emailRules';
import { queueBookingEmails } from '../notify/notifyData';
import { idsOf } from './reach';
import { confirmSend, emptyResult, showResult } from './sending';
import type { ComposerResult, ComposerStore, Draft } from './types';
import { clientsPhrase, mailAppBody, senderName } from './words';

export const canSendEmail = ({
  template,
  audience,
  options,
  body,
  recipients,
  bookingsToSend,
}: Draft): boolean =>
  canQueueEmail(template, audience, !!options.isReschedule, body, recipients.length, bookingsToSend.length);

/** Queues the e-mails on the backend. */
export async function sendEmail(store: ComposerStore): Promise<void> {
  const draft = store.get();
  if (draft.send !== 'ready') return;
  if (draft.isCrew) return store.set({ error: t('phase6.groupOwnerOffice') });
  if (!canSendEmail(draft)) return;

  // This comes before the first await, so a second tap finds `sending` and returns at the top.
  store.set({ send: 'sending' });
  if (!(await mayBeOnline())) return store.set({ send: 'ready', error: t('notify.needsInternet') });
  // If the contacts can't be read, the catch counts that as a no, and nothing is queued.
  if (draft.isBookingMode && !(await goToTheClientsThemselves(draft).catch(() => false))) {
    return store.set({ send: 'ready', error: t('phase6.propertyGroupUnavailable') });
  }
  const question = questionFor(draft);
  if (question && !(await confirmSend(store, question))) return store.set({ send: 'ready' });

  store.set({ error: null });
  try {
    showResult(store, await (draft.isBookingMode ? queueBookings(draft) : queueMessage(draft)));
  } catch {
    // The request may have reached the backend, so the state is not set back to `ready`: sending
    // again from here could write to the clients twice.
    store.set({ send: 'spent', error: t('phaseB2.queueOutcomeUnknown') });
  }
}

/** False if a visit's property has its own contact, to whom the backend can't write. */
async function goToTheClientsThemselves({ bookingsToSend, clientsById }: Draft): Promise<boolean> {
  // Visits without a property add no id, as flatMap drops the empty array.
  const propertyIds = new Set(bookingsToSend.flatMap(({ property_id }) => property_id ?? []));
  const billings = await loadPropertyBillingsStrict([...propertyIds]);
  return !bookingsToSend.some(({ client_id, property_id }) => {
    const client = clientsById.get(client_id ?? '');
    return client && needsPropertyEmailHandoff(client, property_id, billings.get(property_id ?? ''), false);
  });
}

/** The question before sending. Null for a single e-mail, unless its client was told of the visit before. */
function questionFor(draft: Draft) {
  const { isBookingMode, bookingsToSend, recipients } = draft;
  const count = isBookingMode ? bookingsToSend.length : recipients.length;
  // One visit whose client was told before still brings up the question; one new visit doesn't.
  const repeats = isBookingMode && bookingsToSend.some(({ day_told_at }) => day_told_at);
  if (count === 1 && !repeats) return null;
  const message = isBookingMode
    ? tPlural('phaseB2.confirmBookingEmails', count, { clients: clientsPhrase(draft) })
    : t('phaseB2.confirmEmail', { count });
  return {
    title: t('phaseB2.confirmSendTitle'),
    message: repeats ? `${message}\n${t('phase6.resendConfirm')}` : message,
    confirmText: t('phaseB2.confirmSend', { count }),
  };
}

async function queueBookings(draft: Draft): Promise<ComposerResult> {
  const { isReschedule, previousDates } = draft.options;
  const request = {
    customNote: draft.body.trim(),
    etas: draft.etas,
    days: Object.fromEntries(draft.bookingsToSend.map(({ id, scheduled_date }) => [id, scheduled_date!])),
    ...(isReschedule && { isReschedule, previousDates }),
  };
  const result = emptyResult(draft);
  for (const jobIds of piecesOf([...idsOf(draft.bookingsToSend)], MOST_IN_BATCH)) {
    try {
      const { queued, wereRecentlyNotified } = await queueBookingEmails({ ...request, jobIds });
      result.queued += queued;
      // The backend gives one reason for the whole batch, so the shortfall goes to one counter:
      // 498 queued of 500 adds 2.
      result[wereRecentlyNotified ? 'recentlyNotified' : 'notQueued'] += jobIds.length - queued;
    } catch {
      // A failed batch counts as unknown as a whole, and the loop goes on, so the later batches
      // still go out.
      result.unconfirmed += jobIds.length;
    }
  }
  return result;
}

async function queueMessage(draft: Draft): Promise<ComposerResult> {
  const ownWords = await queueForAll([...idsOf(draft.recipients)], draft.body, draft.isAboutVisits);
  return { ...emptyResult(draft), queued: ownWords.queued, ownWords };
}

/** Opens the phone's mail app with a message to `mailAppAddress`. */
export async function openPropertyEmail(store: ComposerStore): Promise<void> {
  const draft = store.get();
  const body = mailAppBody(draft);
  // There is no address unless a single client is written to, and none while the property's
  // contact isn't loaded.
  if (!draft.mailAppAddress || !body) return;
  const subject = t(draft.isBookingTemplate ? 'phase6.nativeBookingSubject' : 'phase6.nativeSubject', {
    name: senderName(draft),
  });
  // Encoding keeps an `&` or a line break in the text from cutting the link's fields short.
  const query = `subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`;
  try {
    await links.open(`mailto:${encodeURIComponent(draft.mailAppAddress)}?${query}`);
  } catch {
    store.set({ error: t('phase6.emailAppFailed') });
  }
}
