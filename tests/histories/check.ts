import type { QueuedAction } from '@/core/offline/queue';
import { NEXT_WEEK, type Version } from './business';

export interface Visit {
  id: string;
  /**
   * If the phone has booked this visit as the next of its series: the visit before. The server may have booked it, too.
   */
  follows?: string;
}

/** What a member did in the app. */
export interface Deed {
  name: string;
  member: string;
  subject: Visit;
  /** The columns that the deed sets, with their values. Nobody else writes the same values, except in `archived`. */
  fields: Record<string, unknown>;
  /** The `updated_at` of the visit that the member saw. */
  version?: string | null;
  /** The visit's day and worker, as the member saw them. */
  day?: string | null;
  lead?: string | null;
  isTimerStep?: boolean;
  isSentAtOnce?: boolean;
  /** The app has told the member that the deed is saved, or that the visit has changed. */
  isSaved: boolean;
  /** How many errors the app had shown until then. */
  toldBefore: number;
}

interface Ending {
  deeds: Deed[];
  shifts: { id: string; member: string; clockOut?: true }[];
  versions: Version[];
  entries: { id: string; user_id: string; clock_in: Date; clock_out: Date | null }[];
  waiting: QueuedAction[];
  toldAtLast: number;
  /** The new days of visits that their series were to follow. */
  movedTo: string[];
}

const isSame = (column: string, stored: unknown, value: unknown) =>
  stored === value ||
  (column.endsWith('_at') && !!stored && Date.parse(stored as string) === Date.parse(value as string));

function inShort({ number, member, row }: Version): string {
  const { notes, price, status, started_at, completed_at, scheduled_date, archived, phone, updated_at } = row;
  const fields = { notes, price, status, started_at, completed_at, scheduled_date, archived, phone };
  return `${number} by ${member ?? 'others'} at ${updated_at as string}: ${JSON.stringify(fields)}`;
}

/** Whether something has changed that a step of the timer depends on. */
const hasOtherTimer = (next: Version, last: Version) =>
  ['status', 'archived', 'started_at', 'completed_at', 'scheduled_date', 'assigned_to'].some(
    (column) => next.row[column] !== last.row[column],
  );

/** Throws if a deed was lost, came twice or has undone another one. */
export function check({ deeds, shifts, versions, entries, waiting, toldAtLast, movedTo }: Ending): void {
  if (waiting.length) throw new Error(`Never sent: ${JSON.stringify(waiting)}`);
  for (const subject of new Set(deeds.map((deed) => deed.subject))) {
    const { id, follows } = subject;
    const twin = versions.find(({ row }) => follows && row.recurrence_source_id === follows);
    const rowId = versions.some(({ row }) => row.id === id) ? id : twin?.row.id;
    checkDeeds(
      deeds.filter((deed) => deed.subject.id === id),
      versions.filter(({ row }) => row.id === rowId),
      toldAtLast,
    );
  }
  for (const [place, { name, member, subject, fields, isSentAtOnce, isSaved }] of deeds.entries()) {
    const isMovedOn = deeds
      .slice(place + 1)
      .some((later) => later.subject === subject && later.name === name);
    // A series follows only moves that the app has saved, and only to the last day.
    if (isSentAtOnce && (!isSaved || isMovedOn)) continue;
    const day = fields.scheduled_date as string;
    const moved = versions.find(({ row }) => row.scheduled_date === day);
    const isMovedByOthers = versions.some(
      (later) =>
        later.row.id === moved?.row.id &&
        later.number > moved!.number &&
        later.member !== member &&
        later.row.scheduled_date !== day,
    );
    if (name === 'move all following' && moved && !isMovedByOthers && !movedTo.includes(day)) {
      throw new Error(`The series did not follow to ${day}`);
    }
  }
  for (const { id, member, clockOut } of shifts) {
    const own = entries.filter(({ user_id }) => user_id === member);
    if (own.length !== 1) throw new Error(`${own.length} shifts for "clock in" ${id}`);
    if (clockOut && !own[0]!.clock_out) throw new Error('"clock out" was lost');
  }
}

/**
 * Whether a "done" may be refused: the visit was closed, somebody else has started it, or it was given away long before
 * its day.
 */
const refusesWork = ({ row }: Version, before: Version | undefined): boolean =>
  row.status !== 'pending' ||
  !!row.archived ||
  (row.assigned_to !== before?.row.assigned_to &&
    (!!row.started_at || (before?.row.scheduled_date as string) >= NEXT_WEEK));

function checkDeeds(deeds: Deed[], versions: Version[], toldAtLast: number): void {
  deeds.forEach((deed, place) => {
    const { member, fields, isTimerStep } = deed;
    const fail = (text: string) => {
      throw new Error(`${text}: ${JSON.stringify(deed)}\n${versions.map(inShort).join('\n')}`);
    };
    const seen = versions.findLast(({ row }) => row.updated_at === deed.version);
    const known = seen?.number ?? 0;
    const others = versions.filter(
      (version, index) =>
        version.member !== member &&
        (isTimerStep ? index > 0 && hasOtherTimer(version, versions[index - 1]!) : version.number > known),
    );

    for (const [column, value] of Object.entries(fields)) {
      const holds = ({ row }: Version) => isSame(column, row[column], value);
      const first = versions.find(holds);
      if (!first) {
        const isReplaced = deeds
          .slice(place + 1)
          .some((later) => later.member === member && column in later.fields);
        if (!deed.isSaved || isReplaced) continue;
        // The app drops a timer step if the visit never had the day and the worker that the member saw.
        const isForDeed = ({ row }: Version) =>
          row.scheduled_date === deed.day && row.assigned_to === deed.lead;
        if (isTimerStep && !versions.some(isForDeed)) continue;
        if (!others.length) fail(`"${deed.name}" was lost`);
        // If somebody else has completed the visit, nothing is lost.
        if (deed.name === 'done' && others.some(({ row }) => row.status === 'completed')) continue;
        const since = versions.filter(({ number }) => number > known);
        if (deed.name === 'done' && !since.some((version) => refusesWork(version, seen))) {
          fail('"done" was refused for a mere change');
        }
        if (!isTimerStep && toldAtLast === deed.toldBefore) fail(`"${deed.name}" was dropped without a word`);
        continue;
      }
      // Others may have deleted it too.
      if (column === 'archived') continue;
      if (first.member !== member) fail(`"${deed.name}" was taken for somebody else's`);
      // For a client, the last change always wins.
      if (!deed.version) continue;
      if (deed.name === 'done') {
        const { scheduled_date, assigned_to } = first.row;
        const days = [deed.day, seen?.row.scheduled_date];
        // Others may have completed the visit first, and moved it since.
        const wasDone = versions.findLast(({ number }) => number < first.number)?.row.status === 'completed';
        if (!wasDone && !days.includes(scheduled_date as string)) fail('"done" counts on another day');
        if (seen && assigned_to !== seen.row.assigned_to) fail('"done" counts for somebody else');
      }

      const before = versions.findLast(({ number }) => number < first.number);
      const writer = versions.find(({ row }) => isSame(column, row[column], before?.row[column]));
      // Changes that are sent at once win over earlier ones by others, except moves. So do the times of finished work.
      const mayWin =
        (deed.isSentAtOnce && column !== 'scheduled_date') ||
        (column.endsWith('_at') && first.row.status === 'completed');
      if (!mayWin && writer && writer !== versions[0] && writer.member !== member && writer.number > known) {
        fail(`"${deed.name}" has undone what somebody else had changed`);
      }
      // Leaves out completed versions, as a "done" brings the visit back to its day.
      const open = versions.filter(({ row }) => row.status === 'pending');
      const gone = open.find((version) => version.number > first.number && !holds(version));
      if (gone && open.some((version) => version.number > gone.number && holds(version))) {
        fail(`"${deed.name}" came twice`);
      }
      const nextChanges = deeds.slice(place + 1).filter((later) => later.member === member);
      const isUndone = nextChanges.some(({ fields: next }) => {
        const since = versions.find(({ row }) => column in next && isSame(column, row[column], next[column]));
        return since && versions.some((version) => version.number > since.number && holds(version));
      });
      if (isUndone) fail(`"${deed.name}" has undone the member's own next change`);
    }
  });
}
