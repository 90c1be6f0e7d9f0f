import { t, tPlural } from '@/i18n/messages';
import { ownWordsResultLines } from '../../ownWordsResultLines';
import { smsReasonText } from '../../serverSms';
import type { ResultLine } from '../../ui/TonedLine';
import type { NotifyOutcome } from '../types';

/** One line for each kind of outcome that occurred. */
export function resultLines(outcome: NotifyOutcome, nameOf: (clientId: string) => string): ResultLine[] {
  const lines: ResultLine[] = [];
  function add(tone: ResultLine['tone'], count: number, words: (count: number) => string): void {
    if (count > 0) lines.push({ tone, text: words(count) });
  }
  const addIf = (tone: ResultLine['tone'], isSo: boolean, text: string) =>
    add(tone, isSo ? 1 : 0, () => text);

  add('success', outcome.textsSent, (count) => tPlural('sms.resultSent', count));
  add('success', outcome.textsScheduled, (count) => tPlural('sms.resultScheduled', count));
  add('warning', outcome.textsHeld, (count) => tPlural('sms.resultHeld', count));
  add('warning', outcome.textsWaiting, (count) => tPlural('sms.resultWaiting', count));
  add('warning', outcome.textsNextDay, (count) => tPlural('sms.resultNextDay', count));
  for (const [reason, refused] of outcome.textsRefused) {
    add('danger', refused, (count) => tPlural('sms.resultRefused', count, { reason: smsReasonText(reason) }));
  }
  add('success', outcome.emailsScheduled, (count) => tPlural('notify.resultEmailsScheduled', count));
  const { emailsQueued, emailsScheduled, emailsWaiting } = outcome;
  add('success', emailsQueued - emailsScheduled - emailsWaiting, (count) =>
    tPlural('notify.resultEmailsSent', count),
  );
  add('warning', emailsWaiting, (count) => tPlural('notify.resultEmailsWaiting', count));
  addIf('warning', outcome.emailsWentNow, t('notify.emailsWentNow'));
  addIf('danger', outcome.emailsBadTime, t('notify.emailsBadTime'));
  add('warning', outcome.emailsNotQueued, (count) => tPlural('notify.resultEmailsSkipped', count));
  add('warning', outcome.emailsUnknown, (count) => tPlural('phaseB2.bookingQueueUnknown', count));
  return outcome.ownWords ? [...lines, ...ownWordsResultLines(outcome.ownWords, nameOf)] : lines;
}
