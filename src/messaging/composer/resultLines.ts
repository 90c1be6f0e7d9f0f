/*
 * Turns the counters of a finished send into toned lines for the user. The counters are taken in a
 * fixed order, a zero count passed to `add` leaves no line, and the details of an own-words e-mail
 * follow at the end.
 */
import { t, tPlural } from '@/i18n/messages';
import { ownWordsResultLines } from '../ownWordsResultLines';
import { smsReasonText } from '../serverSms';
import type { ResultLine } from '../ui/TonedLine';
import type { ComposerResult, Draft } from './types';
import { nameOf } from './words';

export function resultLines(result: ComposerResult, clientsById: Draft['clientsById']): ResultLine[] {
  const lines: ResultLine[] = [];
  function add(count: number, tone: ResultLine['tone'], words: (count: number) => string): void {
    if (count > 0) lines.push({ tone, text: words(count) });
  }

  // A booking send gets this line even when nothing was queued, as a warning such as "0 emails
  // queued"; for other sends a zero leaves it out.
  if (result.queued > 0 || result.isBookingEmail) {
    lines.push({
      tone: result.queued ? 'success' : 'warning',
      text: tPlural('phaseB2.queuedCount', result.queued),
    });
  }
  add(result.recentlyNotified, 'warning', (count) => tPlural('phaseB2.bookingRecentlyNotified', count));
  add(result.notQueued, 'warning', (count) => tPlural('phaseB2.bookingNotQueued', count));
  add(result.opened, 'success', (count) => t('phaseB2.openedCount', { count }));
  add(result.serverSent, 'success', (count) => tPlural('sms.resultSent', count));
  add(result.serverScheduled, 'success', (count) => tPlural('sms.resultScheduled', count));
  add(result.serverHeld, 'warning', (count) => tPlural('sms.resultHeld', count));
  add(result.serverWaiting, 'warning', (count) => tPlural('sms.resultWaiting', count));
  add(result.serverNextDay, 'warning', (count) => tPlural('sms.resultNextDay', count));
  // The keys are reason codes, so two refusals for one reason and one for another give two lines,
  // with the counts 2 and 1.
  for (const [code, refused] of Object.entries(result.serverRefused)) {
    add(refused, 'danger', (count) => tPlural('sms.resultRefused', count, { reason: smsReasonText(code) }));
  }
  add(result.unreachable, 'warning', (count) => t('phaseB2.notReachableCount', { count }));
  add(result.unconfirmed, 'warning', (count) => tPlural('phaseB2.bookingQueueUnknown', count));
  const { ownWords } = result;
  return ownWords ? [...lines, ...ownWordsResultLines(ownWords, (id) => nameOf(clientsById.get(id)))] : lines;
}
