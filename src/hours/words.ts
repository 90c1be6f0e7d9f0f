import { amountWithCents } from '@/core/money';
import { t } from '@/i18n/messages';
import { hoursAndMinutes } from '@/jobs/job';
import type { PaySource } from '../../supabase/functions/_shared/hours/types';
import { hoursClock } from './requests/words';
import type { ReportDay, ReportSection } from './types';

export const duration = (minutes: number): string => hoursAndMinutes(Math.max(Math.round(minutes), 0));

const SOURCES = {
  shift: 'timesheets.payFromShiftClock',
  job_times: 'timesheets.payFromJobTimes',
  on_site: 'timesheets.payFromOnSite',
} as const satisfies Record<PaySource, string>;

/** "7:05 am – 3:30 pm · Auto" */
export function shiftWords(day: ReportDay, zone: string): string {
  const { shiftStart, shiftEnd, entryAuto, entryAutoOut, shiftDerived, mayBeginEarlier } = day;
  const end = shiftEnd ? hoursClock(shiftEnd, zone) : '…';
  return [
    shiftStart ? `${hoursClock(shiftStart, zone)} – ${end}` : '—',
    entryAuto && t(mayBeginEarlier ? 'autoTime.checkTime' : 'timesheets.autoTag'),
    !entryAuto && entryAutoOut && t('timesheets.autoClockOutTag'),
    shiftDerived && t('phaseB3.fromJobTimes'),
  ]
    .filter(Boolean)
    .join(' · ');
}

/** The day's pay, or its hours if pay isn't shown. */
export function payWords(day: ReportDay, seesPay: boolean): { text: string; isWarning?: boolean } {
  const { payHours, paySource, pay, reportNeedsPayReview } = day;
  if (reportNeedsPayReview) {
    return { text: t(seesPay ? 'timesheets.payNeedsReview' : 'timesheets.shiftMissingForWork') };
  }
  if (payHours === null || !paySource) return { text: t('timesheets.noTimeRecorded') };
  const hours = duration(payHours * 60);
  if (!seesPay) return { text: hours };
  const source = t(SOURCES[paySource]);
  if (pay !== null) return { text: `${amountWithCents(pay)}  (${source})` };
  return { text: `${hours} (${source}) — ${t('timesheets.noRateSet')}`, isWarning: true };
}

/** "2h 0m booked · 2h 30m on-site (30m over)", or a dash without either */
export function bookedWords({ totalBooked, totalBookedTimed, totalOnSiteOwn }: ReportSection): string {
  if (!totalBooked && !totalOnSiteOwn) return '—';
  const booked = duration(totalBooked);
  if (!totalOnSiteOwn) return t('timesheets.bookedLabel', { duration: booked });
  const left = totalBookedTimed - totalOnSiteOwn;
  const time = duration(Math.abs(left));
  const delta = left
    ? t(left > 0 ? 'timesheets.deltaUnder' : 'timesheets.deltaOver', { time })
    : t('timesheets.deltaEven');
  return t('timesheets.bookedVsActualValue', {
    booked,
    onsite: duration(totalOnSiteOwn),
    delta: totalBooked === totalBookedTimed ? delta : t('timesheets.deltaOfTimed', { delta }),
  });
}
