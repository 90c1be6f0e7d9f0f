import { compareTexts } from '@/core/compareTexts';
import { fieldsOf } from '@/core/json';
import { hoursWorkingMinutes } from '../records';
import type { HoursDraft } from '../store';
import type { HoursLine, HoursRequest, HoursValues } from '../types';

/** The corrections that a member asks for in one line of their hours, and whether they may ask again. */
export interface LineState {
  draft?: HoursDraft;
  /** What the owner hasn't decided yet. */
  pending?: HoursRequest;
  /** The last request with its answer, unless something is proposed now. */
  answered?: HoursRequest;
  proposed?: HoursValues;
  canEdit: boolean;
}

export function lineState(
  { key, running, provisional }: HoursLine,
  drafts: readonly HoursDraft[],
  requests: readonly HoursRequest[],
  isSending: boolean,
): LineState {
  const draft = drafts.find(({ line }) => line.key === key);
  const own = requests
    .filter(({ line }) => line.key === key)
    .sort((a, b) => compareTexts(b.createdAt, a.createdAt));
  const pending = own.find(({ status }) => status === 'pending');
  const proposed = (draft ?? pending)?.proposed;
  // A draft that may have arrived can't be edited: only sending it again shows what became of it.
  const mayHaveArrived = !!draft && draft.state !== 'draft';
  return {
    draft,
    pending,
    answered: proposed ? undefined : own[0],
    proposed,
    canEdit: !running && !provisional && !pending && !isSending && !mayHaveArrived,
  };
}

/** A day's recorded lines, then the lines of drafts that match none of these. */
export function linesOf(
  recorded: readonly HoursLine[],
  day: string,
  drafts: readonly HoursDraft[],
): HoursLine[] {
  const keys = new Set(recorded.map(({ key }) => key));
  const others = drafts.map(({ line }) => line).filter((line) => line.day === day && !keys.has(line.key));
  return [...recorded, ...others];
}

/** Whether the end was set by the automatic clock-out, which may still move it. */
export const mayEndLater = ({ provisional, targetKind, baselineToken }: HoursLine): boolean =>
  provisional || (targetKind === 'shift' && fieldsOf(baselineToken).auto_clock_out === true);

const isShift = ({ targetKind }: HoursLine): boolean => targetKind === 'shift';

export const shiftIn = (lines: readonly HoursLine[]): HoursLine | undefined => lines.find(isShift);

/** Whether the day has recorded work, but no start of a shift. */
export const lacksShiftStart = (lines: readonly HoursLine[]): boolean =>
  lines.length > 0 && !shiftIn(lines)?.recorded.start;

/** The shifts of the week in minutes. Those without an end don't count. */
export const shiftMinutes = (lines: readonly HoursLine[]): number =>
  lines.filter(isShift).reduce((sum, { recorded }) => sum + (hoursWorkingMinutes(recorded) ?? 0), 0);
