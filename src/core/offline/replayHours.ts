import { isMissingFunctionError, isPhoneDateAheadError } from '@/core/dbErrors';
import { toastError } from '@/core/dialogs';
import { isDuplicateKey } from '@/core/net';
import { t } from '@/i18n/messages';
import { getLocalTimeEntryDay, type TimeEntry } from './caches';
import { isMissingClockColumn, withoutClockColumns } from './clockColumns';
import type { QueuedAction } from './queue';
import type { Sender } from './sender';

const LONGEST_SHIFT_MS = 24 * 60 * 60 * 1000;

const isDay = (value: unknown): value is string =>
  typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value);

export async function replayTimeEntryAction(action: QueuedAction, sender: Sender): Promise<void> {
  const { op, entityId, payload } = action;
  const clockOut = typeof payload.clock_out === 'string' ? payload.clock_out : null;
  const isGuess = payload.auto_clock_out === true;

  if (op === 'CREATE') {
    const shift = await beginShift(sender, payload).catch((failure) => {
      if (isPhoneDateAheadError(failure) && !action.attempts) toastError(t('crew.phoneDateAhead'));
      throw failure;
    });
    if (!shift) await beginNoLater(sender, payload);
    if (shift || !clockOut) return;
    if (!isDay(payload.scheduled_date)) throw new Error('clock_out_shift_missing');
    await applyCrewClockOutForDay(sender, entityId, payload.scheduled_date, clockOut, isGuess);
  }
  if (op === 'UPDATE' && clockOut) {
    const day = isDay(payload.scheduled_date)
      ? payload.scheduled_date
      : ((await getLocalTimeEntryDay(sender.userId, entityId)) ??
        (await fetchDay(sender, entityId)) ??
        (await findOpenShift(sender, clockOut)));
    if (day) await applyCrewClockOutForDay(sender, entityId, day, clockOut, isGuess);
  }
}

/** Returns the new shift, or undefined if the member already had one on that day. */
export async function beginShift(
  sender: Sender,
  entry: Record<string, unknown>,
): Promise<TimeEntry | undefined> {
  const insert = (row: object) =>
    sender.ask(
      sender.client
        .from('time_entries')
        .insert(row as never)
        .select()
        .single(),
    );
  try {
    return await insert(entry).catch((failure) => {
      const hasColumn = 'source' in entry || 'auto_clock_out' in entry;
      if (!hasColumn || !isMissingClockColumn(failure)) throw failure;
      return insert(withoutClockColumns(entry));
    });
  } catch (failure) {
    if (!isDuplicateKey(failure)) throw failure;
  }
}

/**
 * Moves the shift's start back to the clock-in. The automatic clock may have begun the shift at the first job, or the
 * member may have clocked in again on another phone. Times that staff have set stay.
 */
async function beginNoLater(
  sender: Sender,
  { scheduled_date, clock_in }: Record<string, unknown>,
): Promise<void> {
  if (!isDay(scheduled_date) || typeof clock_in !== 'string') return;
  try {
    await sender.ask(sender.client.rpc('move_clock_in_back', { p_day: scheduled_date, p_at: clock_in }));
  } catch (failure) {
    const isRefused = Object(failure).code === '22023'; // the phone's clock was wrong, say
    if (!isRefused && !isMissingFunctionError(failure, 'move_clock_in_back')) throw failure;
  }
}

const ownEntries = ({ client, userId }: Sender) =>
  client.from('time_entries').select('scheduled_date').eq('user_id', userId);

async function fetchDay(sender: Sender, entryId: string): Promise<string | undefined> {
  const [entry] = await sender.ask(ownEntries(sender).eq('id', entryId));
  return entry?.scheduled_date;
}

/** The day of the shift that was open at `clockOut`. */
async function findOpenShift(sender: Sender, clockOut: string): Promise<string | undefined> {
  const end = Date.parse(clockOut);
  if (Number.isNaN(end)) return;
  const find = (isOpen: string) =>
    sender.ask(
      ownEntries(sender)
        .or(isOpen)
        .lte('clock_in', clockOut)
        .gte('clock_in', new Date(end - LONGEST_SHIFT_MS).toISOString())
        .order('clock_in', { ascending: false })
        .limit(1),
    );
  const [shift] = await find('clock_out.is.null,auto_clock_out.is.true').catch((failure) => {
    if (!isMissingClockColumn(failure)) throw failure;
    return find('clock_out.is.null');
  });
  if (!shift) {
    console.warn('TIME_ENTRY clock-out replay: no shift in the 24h before it — nothing to close');
  }
  return shift?.scheduled_date;
}

/** Returns the member's shift if the answer has it. */
export async function applyCrewClockOutForDay(
  sender: Sender,
  entryId: string,
  day: string,
  clockOut: string,
  isGuess: boolean,
): Promise<TimeEntry | undefined> {
  try {
    const end = { p_day: day, p_at: clockOut, p_is_guess: isGuess };
    const shifts = [(await sender.ask(sender.client.rpc('crew_clock_out', end))) ?? []].flat();
    if (!shifts.length) throw new Error('clock_out_shift_missing');
    return shifts.find(({ business_id }) => business_id === sender.businessId);
  } catch (failure) {
    if (!isMissingFunctionError(failure, 'crew_clock_out')) throw failure;
    await endShiftDirectly(sender, entryId, day, clockOut);
  }
}

/** For a region whose database lacks `crew_clock_out`. */
async function endShiftDirectly(
  sender: Sender,
  entryId: string,
  day: string,
  clockOut: string,
): Promise<void> {
  const end = () =>
    sender.client.from('time_entries').update({ clock_out: clockOut }).eq('user_id', sender.userId);
  const ended = await sender.ask(end().eq('id', entryId).select('id'));
  if (ended.length) return;
  await sender.ask(end().eq('scheduled_date', day).is('clock_out', null).select('id'));
}
