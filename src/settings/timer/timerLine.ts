import {
  getBusinessDateOffset,
  getBusinessToday,
  getIsoDateInTz,
  resolveBusinessTz,
} from '@/core/businessDay';
import { localizedDay, timeOfDay } from '@/i18n/dates';
import { t, tPlural } from '@/i18n/messages';
import type { AutoTimerStatus } from '@/timer/autoTimerStatus';
import type { TimerPermission } from '@/timer/fences/permission';

export interface TimerOnPhone {
  isOn: boolean;
  permission: TimerPermission;
  /** We have paused all timers. */
  isKilled: boolean;
  /** This build stops noticing arrivals when the phone restarts. */
  needsUpdate: boolean;
  /** Something that the user asked for here has failed. */
  hasProblem: boolean;
}

export function timerLine(phone: TimerOnPhone, { state, count }: AutoTimerStatus): string {
  const { isOn, permission, isKilled, needsUpdate, hasProblem } = phone;
  if (needsUpdate) return t('settings.autoTimerNeedsAppUpdate');
  if (isKilled || state === 'paused') {
    return t(isOn ? 'settings.autoTimerKilledOnBody' : 'settings.autoTimerKilledOffBody');
  }
  if (isOn && permission === 'granted') {
    if (state === 'location-off') return t('autoTime.locationOff');
    if (hasProblem || state === 'error') return t('autoTime.notReady');
    if (state !== 'ready') return t('autoTime.checking');
    return count ? tPlural('autoTime.ready', count) : t('autoTime.noJobs');
  }
  if (permission === 'foreground-only') return t('settings.autoTimerNeedsAlways');
  if (permission === 'denied') return t('settings.autoTimerNeedsPerm');
  return t('settings.autoTimerOff');
}

/** "yesterday 3:30 pm", or "Thu 10 Apr 3:30 pm", in the business's zone */
export function arrivalTime(at: string): string {
  const moment = new Date(at);
  if (Number.isNaN(moment.getTime())) return '';
  const timeZone = resolveBusinessTz();
  const day = getIsoDateInTz(timeZone, moment);
  const today = getBusinessToday();
  const words = new Map([
    [today, t('autoTime.today')],
    [getBusinessDateOffset(today, -1), t('autoTime.yesterday')],
  ]);
  return `${words.get(day) ?? localizedDay(day)} ${timeOfDay(at, timeZone)}`;
}
