/*
 * Turns clients, visits and drafts into the words that the composer shows. The small helpers at
 * the top supply a fallback for each missing value, and the previews and summaries below are put
 * together from them. These functions only read the draft, so a preview changes exactly when the
 * draft or the language does.
 */
import { clockTime, shortDay, weekdayAndDate } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t, tPlural } from '@/i18n/messages';
import { firstNameOf } from '@/i18n/names';
import { hasGreeting } from '../../../supabase/functions/_shared/sentences';
import { firstSelectedBooking } from '../notify/emailRules';
import { HOURS_BEFORE, type PlanSummary, type SendLaterOption } from '../notify/sendLater';
import type { ComposerClient, ComposerJob, Draft } from './types';

// The composer's words for clients, visits and previews.

/** How many names or visits are listed before "and 4 more". */
export const MOST_LISTED = 3;

/**
 * `||` and not `??`, so that an empty name gets the fallback too.
 */
export const nameOf = (client?: ComposerClient): string => client?.name || t('clients.unnamed');

export const senderName = (draft: Draft): string => draft.businessName || t('phase6.serverBusinessFallback');

export const clientsPhrase = (draft: Draft): string =>
  tPlural('phaseB2.clientCount', draft.recipients.length);

/**
 * Undefined if there is no visit or its client isn't in the draft, so callers must supply their
 * own fallback.
 */
const clientOf = (draft: Draft, job?: ComposerJob) => draft.clientsById.get(job?.client_id ?? '');
const etaOf = (draft: Draft, job?: ComposerJob) => (job && draft.etas[job.id]) ?? t('phase6.timeUnconfirmed');

/**
 * The whole object is passed to `t` as the values of a message, so its keys must match the
 * placeholders there.
 */
export const visitWords = (draft: Draft, job: ComposerJob) => ({
  name: nameOf(clientOf(draft, job)),
  service: job.service_type || t('messageTemplates.fallbackService'),
  date: job.scheduled_date ? shortDay(job.scheduled_date) : '',
  eta: etaOf(draft, job),
});

export function bookingPreview(draft: Draft): string {
  // One visit stands for all the selected ones. If there is none, the name and date stay empty and
  // the time reads as unconfirmed.
  const job = firstSelectedBooking(draft.candidates, draft.selectedJobIds);
  return t('phase6.bookingPreview', {
    name: clientOf(draft, job)?.name ?? '',
    date: job?.scheduled_date ?? '',
    time: etaOf(draft, job),
    note: draft.body.trim(),
  });
}

export function emailPreview(draft: Draft): string {
  const letter = t('phase6.emailPreview', {
    name: firstNameOf(draft.reachable[0]?.name) || t('phase6.there'),
    body: draft.body.trim(),
    business: senderName(draft),
    questions: draft.canAnswerMails ? `${t('phase6.emailQuestions')}\n\n` : '',
  });
  // If the user's text has its own greeting, the letter's first line and the blank line after it
  // are cut, or the client would be greeted twice. The dot doesn't match a line break, so a letter
  // whose first line isn't followed by a blank line stays whole.
  const shown = hasGreeting(draft.body) ? letter.replace(/^.*\n\n/, '') : letter;
  return draft.postalLine ? `${shown}\n\n${draft.postalLine}` : shown;
}

/** The booking e-mails to be sent. Lists only the first visits, one in each line. */
export function bookingSummary(draft: Draft): string {
  const { bookingsToSend } = draft;
  const note = draft.body.trim();
  const lines = bookingsToSend
    .slice(0, MOST_LISTED)
    .map((job) => t('phaseB2.bookingVisit', visitWords(draft, job)));
  // With 5 visits, 3 get a line and a fourth line counts the other 2. The note, if there is one,
  // and the closing sentence come after that.
  const count = bookingsToSend.length - MOST_LISTED;
  if (count > 0) lines.push(t('phaseB2.andMoreVisits', { count }));
  if (note) lines.push(t('phaseB2.bookingNote', { note }));
  return [...lines, t('phaseB2.bookingServerCopy')].join('\n');
}

/**
 * The booking preview already contains the user's note, so the body isn't added again.
 */
export const mailAppBody = (draft: Draft): string =>
  draft.isBookingTemplate ? bookingPreview(draft) : draft.body.trim();

export const runDateLabel = ({ runDate, today }: Draft): string =>
  runDate === today ? t('phase6.today') : shortDay(runDate);

export const contactKind = ({ channel }: Draft): string =>
  t(channel === 'email' ? 'phase6.email' : 'phase6.phone');

/**
 * A blank text shows a hint in place of the body, whatever the body holds.
 */
export const textPreview = ({ template, body }: Draft): string =>
  template === 'blank' ? t('phase6.blankHint') : body.trim();

/** When the backend will send the texts. Null for "now", or if none can be sent. */
export function sendTimeNote(
  choice: SendLaterOption,
  { times, firstLater }: PlanSummary,
  clientCount: number,
): string | null {
  if (choice === 'now' || !times.length) return null;
  // With several clients, each text goes out a number of hours before that client's own visit, so
  // no single time can be named. One client with the same choice goes on to the exact day and time
  // below.
  if ((choice === 'before24' || choice === 'before48') && clientCount > 1) {
    return t('sms.whenEachBefore', { hours: HOURS_BEFORE[choice] });
  }
  // There are times to send at, but none of them is later, so the user is told that it is too
  // close to wait.
  if (!firstLater) return t('sms.whenTooCloseNow');
  const day = weekdayAndDate(firstLater.toPlainDate().toString(), getDateLocale());
  return t('sms.whenGoes', { when: `${day}, ${clockTime(firstLater.toPlainTime().toString())}` });
}
