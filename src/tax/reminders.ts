import { Temporal } from 'temporal-polyfill';
import { getIsoDateInTz, zoneOrNone } from '@/core/businessDay';
import { briefDay } from '@/i18n/dates';
import { getDateLocale, getDeviceTimezone } from '@/i18n/locale';
import { t, type TextKey } from '@/i18n/messages';
import { DEFAULT_CHANNEL_ID, ensureDefaultChannel } from '@/messaging/push/channels';
import { exclusively } from '@/platform/lock';
import { localNotifications } from '@/platform/notifications';
import { push } from '@/platform/push';
import {
  getSetAsideConfig,
  type SetAsideConfig,
  type TaxDueKind,
  type TaxDueRow,
  upcomingDueRows,
} from './setAside';
import { readSetAsideLocal } from './setAsideStore';

// Notices that this phone shows before the dates on which income tax is due.

/** No other notice has an id that begins so. */
const REMINDER_PREFIX = 'taxdue:';
/** In days before the date. */
const REMINDER_OFFSETS = [7, 1];

interface PlannedTaxReminder {
  id: string;
  /** The id of the `TaxDueRow`. */
  rowId: string;
  due: string;
  offsetDays: number;
  fireAtMillis: number;
}

interface Plan {
  cfg: SetAsideConfig;
  nowMillis: number;
  tzid: string;
  hour?: number;
  offsets?: readonly number[];
  maxDueDates?: number;
}

/** The reminders that are still to come, the earliest first. */
function planReminders({
  cfg,
  nowMillis,
  tzid,
  hour = 9,
  offsets = REMINDER_OFFSETS,
  maxDueDates = 4,
}: Plan): PlannedTaxReminder[] {
  const today = getIsoDateInTz(tzid, new Date(nowMillis));
  const momentBefore = (due: string, days: number): number =>
    Temporal.PlainDate.from(due).subtract({ days }).toZonedDateTime({ timeZone: tzid, plainTime: { hour } })
      .epochMilliseconds;
  return upcomingDueRows(cfg, today)
    .slice(0, maxDueDates)
    .flatMap(({ id: rowId, due }) =>
      offsets.map((offsetDays) => ({
        id: `${REMINDER_PREFIX}${cfg.country}:${due}:${offsetDays}`,
        rowId,
        due,
        offsetDays,
        fireAtMillis: momentBefore(due, offsetDays),
      })),
    )
    .filter(({ fireAtMillis }) => fireAtMillis > nowMillis)
    .sort((a, b) => a.fireAtMillis - b.fireAtMillis);
}

const DUE_KEYS: Record<TaxDueKind, TextKey> = {
  us_1040es: 'setAside.dueUs',
  au_payg: 'setAside.dueAu',
  uk_jan: 'setAside.dueUkJan',
  uk_jul: 'setAside.dueUkJul',
};

export const dueDateLabel = (kind: TaxDueKind): string => t(DUE_KEYS[kind]);

interface Schedule {
  enabled: boolean;
  country?: string | null;
  tzid?: string | null;
  /** Whether the user may be asked to allow notices. */
  askPermission: boolean;
  nowMillis?: number;
}

type Scheduled = 'scheduled' | 'off' | 'denied' | 'unavailable';

/** One at a time, or slow planning could end after the reminders were switched off. */
const inTurn = <Result>(run: () => Promise<Result>): Promise<Result> => exclusively(REMINDER_PREFIX, run);

/** Plans the reminders again, or removes them. Never throws. */
export const rescheduleTaxReminders = (schedule: Schedule): Promise<Scheduled> =>
  inTurn(() => reschedule(schedule));

async function reschedule(schedule: Schedule): Promise<Scheduled> {
  const { enabled, country, tzid, askPermission, nowMillis = Date.now() } = schedule;
  try {
    await cancelAll();
    const cfg = getSetAsideConfig(country);
    if (!enabled || !cfg) return 'off';
    // Must come first: Android asks for the permission only once the app has a channel.
    await ensureDefaultChannel();
    if (!(await mayRemind(askPermission))) return 'denied';
    const planned = planReminders({ cfg, nowMillis, tzid: zoneOrNone(tzid) ?? getDeviceTimezone() });
    await Promise.all(planned.map((reminder) => planNotice(reminder, cfg)));
    return 'scheduled';
  } catch {
    return 'unavailable';
  }
}

async function cancelAll(): Promise<void> {
  const ids = await localNotifications.plannedIds();
  const ours = ids.filter((id) => id.startsWith(REMINDER_PREFIX));
  await Promise.allSettled(ours.map((id) => localNotifications.cancelPlanned(id)));
}

async function mayRemind(mayAsk: boolean): Promise<boolean> {
  // A browser only stores the notices, and needs no permission for that.
  if (!push) return true;
  const { granted, canAskAgain } = await push.readPermission();
  return granted || (mayAsk && canAskAgain && (await push.askPermission()).granted);
}

async function planNotice(
  { id, rowId, offsetDays, fireAtMillis }: PlannedTaxReminder,
  cfg: SetAsideConfig,
): Promise<void> {
  const row = cfg.dueDates.find((date) => date.id === rowId)!;
  const notice = {
    id,
    channelId: DEFAULT_CHANNEL_ID,
    title: t(offsetDays === 1 ? 'setAside.reminderTitle1' : 'setAside.reminderTitle7'),
    body: reminderBody(row, cfg),
    data: { screen: 'Tax' },
  };
  await localNotifications.plan(notice, fireAtMillis);
}

function reminderBody({ kind, nominalDue, due }: TaxDueRow, { country }: SetAsideConfig): string {
  const inWords = (day: string) => briefDay(day, getDateLocale(country));
  const label = dueDateLabel(kind);
  // If a British date falls on a weekend, only some payments must arrive earlier. So the text names both dates.
  return country === 'GB' && due !== nominalDue
    ? t('setAside.reminderBodyUkShifted', { label, date: inWords(nominalDue), bankDate: inWords(due) })
    : t('setAside.reminderBody', { label, date: inWords(due) });
}

/** Called at sign-out. Never throws. */
export const cancelAllTaxReminders = (): Promise<void> => inTurn(() => cancelAll().catch(() => {}));

interface Member {
  businessId: string | null;
  userId: string | null;
  country: string | null;
  tzid: string | null;
  /** Whether the member is the owner or office staff. Others get no reminders. */
  allowed: boolean;
}

/** Plans or removes the reminders as the member has chosen, without asking for a permission. */
export async function syncTaxRemindersOnStart({
  businessId,
  userId,
  country,
  tzid,
  allowed,
}: Member): Promise<void> {
  // An allowed member's reminders stay until the country is known.
  if (!businessId || !userId || (allowed && !country)) return;
  await inTurn(async () => {
    const { remindersOn } = await readSetAsideLocal(businessId, userId);
    await reschedule({ enabled: allowed && remindersOn, country, tzid, askPermission: false });
  });
}
