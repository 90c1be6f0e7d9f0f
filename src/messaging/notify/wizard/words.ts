import { getIsoDateInTz } from '@/core/businessDay';
import { clockTime, shortDay, weekdayAndDate } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { HOURS_BEFORE, type PlanSummary, type SendLaterOption } from '../sendLater';
import type { NotifyClient, NotifyVisit, Reach } from '../types';
import { canEmail, canText } from '../visitRules';

// How the notify wizard describes times and people.

/** When the messages are sent, as part of a sentence. */
export function whenPhrase(choice: SendLaterOption, { times, firstLater }: PlanSummary): string {
  if (!firstLater) return t('notify.whenNow');
  if (times.every((at) => at?.epochMilliseconds === firstLater.epochMilliseconds)) {
    const day = weekdayAndDate(firstLater.toPlainDate().toString(), getDateLocale());
    const time = clockTime(firstLater.toPlainTime().toString());
    return t('notify.whenAt', { time: `${time} ${day}` });
  }
  return choice === 'before24' || choice === 'before48'
    ? t('notify.whenEach', { hours: HOURS_BEFORE[choice] })
    : t('notify.whenVaries');
}

const MOST_MISSING = 3;

export function reachPhrase({ reached, missing }: Reach, total: number): string {
  if (!missing.length) return t('notify.reachAll', { total });
  const names = missing.slice(0, MOST_MISSING).join(', ');
  const more = missing.length - MOST_MISSING;
  return t('notify.reachSome', { reached, total, names: more > 0 ? `${names} +${more}` : names });
}

export function channelWords(recipient: NotifyVisit | NotifyClient): string {
  const [byEmail, byText] = [canEmail(recipient), canText(recipient)];
  if (byEmail) return t(byText ? 'notify.reachBoth' : 'notify.reachEmail');
  if (!byText) return t('notify.reachNone');
  const hasSiteContact = 'siteEmail' in recipient && recipient.siteEmail;
  return hasSiteContact ? `${t('notify.reachText')} · ${t('notify.siteContact')}` : t('notify.reachText');
}

/** Whether the client was told of the visit, or an e-mail about it is scheduled. */
export function noticeMarks({ emailStatus, confirmedAt }: NotifyVisit, zone: string): string[] {
  const marks = emailStatus === 'scheduled' ? [t('notify.emailWaitingPill')] : [];
  if (confirmedAt) marks.push(t('notify.sentPill', { date: shortDay(getIsoDateInTz(zone, confirmedAt)) }));
  return marks;
}
