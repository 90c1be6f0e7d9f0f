import { cadenceFieldsForVisitUpdate } from '@/booking/rules/endCondition';
import { requiredJobLength } from '@/booking/rules/lengths';
import type { Database, Json } from '@/core/database';
import { getCachedUserId } from '@/core/identity';
import { linesToJobColumns } from '@/invoicing/lines/jobLines';
import {
  buildTemplateFromLines,
  parseTemplate,
  type RecurringTemplate,
  resolveTemplateAt,
} from '@/invoicing/lines/recurringTemplate';
import { parseFixedTime } from '@/scheduling/clock';
import { lockUpdate } from '@/scheduling/locks/jobLocks';
import { storedManualJobTime } from '@/scheduling/locks/manualTime';
import { jobCrewUpdate } from '../visitWrites';
import {
  type EditedJob,
  type Editing,
  endConditionOf,
  frequencyOf,
  locksOf,
  toJob,
  visitNumberOf,
} from './edit';

export type JobUpdate = Database['public']['Tables']['jobs']['Update'];

export interface Changes {
  date: boolean;
  frequency: boolean;
  fixedTime: boolean;
  place: boolean;
  assignee: boolean;
  template: boolean;
}

/** What the user has changed of that which the series, the run or others depend on. */
export function changesIn(editing: Editing): Changes {
  const { job, edit, team, places } = editing;
  const isOpen = isOpenToOffice(editing);
  return {
    date: isOpen && !!edit.date && edit.date !== job.scheduled_date,
    frequency: isOpen && edit.frequency !== frequencyOf(job),
    fixedTime: isOpen && parseFixedTime(fixedTimeOf(editing)) !== parseFixedTime(job.fixed_start_time),
    place: isOpen && !!places && edit.propertyId !== (job.property_id || null),
    assignee: team.length > 0 && edit.assignedTo !== (job.assigned_to || null),
    template:
      job.recurring_items !== undefined &&
      !isSameJson(templateOf(editing), parseTemplate(job.recurring_items)),
  };
}

/** Whether the job can be changed as a whole, by this member and now. */
export const isOpenToOffice = ({ job, isBusinessSide }: Editing): boolean =>
  isBusinessSide && !locksOf(job).isLocked;

const fixedTimeOf = ({ edit }: Editing): string | null =>
  edit.isTimeFixed ? storedManualJobTime(edit.fixedTime.trim()) : null;

const minutesOf = ({ edit }: Editing): number => requiredJobLength(edit.length) ?? 0;

/** What the series' visits cost from now on; null unless some extra comes on fewer than every visit. */
export function templateOf(editing: Editing): RecurringTemplate | null {
  const { job, edit } = editing;
  const canHaveOne =
    isOpenToOffice(editing) && edit.frequency && job.recurring_items !== undefined && !job.seasonal_plan_id;
  return canHaveOne && !linesToJobColumns(edit.lines).unit_line_items
    ? buildTemplateFromLines(edit.lines, minutesOf(editing), visitNumberOf(job))
    : null;
}

/** The columns to write. */
export function visitUpdate(editing: Editing, changes: Changes, isForAll: boolean): JobUpdate {
  const { job, edit, isBusinessSide, team } = editing;
  const notes = edit.visitNote;
  if (!isBusinessSide) {
    return {
      service_type: edit.serviceName,
      duration_minutes: minutesOf(editing),
      notes,
      edited_by: getCachedUserId(),
      edit_reason: edit.reason.trim(),
      edited_at: new Date().toISOString(),
    };
  }
  const { isLocked, isPricingLocked } = locksOf(job);
  return {
    notes,
    ...(!isLocked && {
      duration_minutes: minutesOf(editing),
      ...(!isPricingLocked && { ...pricing(editing), ...cadence(editing) }),
      ...template(editing, changes, isForAll),
      ...(changes.place && place(editing)),
      ...lockUpdate(fixedTimeOf(editing)),
      ...(changes.date && { scheduled_date: edit.date }),
    }),
    ...(team.length > 0 && jobCrewUpdate({ ...edit, helperKnown: edit.isHelperKnown })),
  };
}

function pricing(editing: Editing): JobUpdate {
  const { job, edit } = editing;
  const { price, service_type, extra_items, unit_line_items } = linesToJobColumns(edit.lines);
  const series = templateOf(editing);
  // Extras that were never read must stay: the form shows one line with the price of all.
  const areExtrasUnseen = job.extra_items === undefined && !parseTemplate(job.recurring_items);
  return {
    service_type: service_type ?? edit.serviceName,
    price,
    unit_line_items: unit_line_items as Json,
    ...((!areExtrasUnseen || extra_items || unit_line_items) && { extra_items: extra_items as Json }),
    ...(series && (resolveTemplateAt(series, visitNumberOf(job)) as JobUpdate)),
  };
}

const cadence = ({ job, edit }: Editing): JobUpdate =>
  cadenceFieldsForVisitUpdate(toJob(job), edit.frequency, endConditionOf(edit));

function template(editing: Editing, changes: Changes, isForAll: boolean): JobUpdate {
  const { job, edit } = editing;
  if (!edit.frequency) return parseTemplate(job.recurring_items) ? { recurring_items: null } : {};
  const isWanted = changes.template && (changes.frequency || isForAll);
  return isWanted ? { recurring_items: templateOf(editing) as Json } : {};
}

function place({ edit, places }: Editing): JobUpdate {
  const { propertyId } = edit;
  const property = places?.further.find(({ id }) => id === propertyId);
  return {
    property_id: propertyId,
    location_address: (property ?? places?.main)?.address_text ?? null,
    lat: property?.lat ?? null,
    lng: property?.lng ?? null,
  };
}

/** Whether work, price or place differ, which later visits may take over. */
export function isWorkChanged(job: EditedJob, update: JobUpdate, changes: Changes): boolean {
  const differs = (column: keyof EditedJob & keyof JobUpdate) =>
    update[column] !== undefined && !isSameJson(update[column], job[column]);
  return (
    changes.template ||
    changes.place ||
    (update.price !== undefined && update.price !== Number(job.price ?? 0)) ||
    (update.duration_minutes !== undefined && update.duration_minutes !== (job.duration_minutes ?? 0)) ||
    (['service_type', 'unit_line_items', 'extra_items'] as const).some(differs)
  );
}

/** The database gives the keys of an object back in its own order. */
const isSameJson = (a: unknown, b: unknown): boolean => inOneOrder(a) === inOneOrder(b);

const inOneOrder = (value: unknown): string =>
  JSON.stringify(value ?? null, (_key, part: unknown) =>
    typeof part === 'object' && part !== null && !Array.isArray(part)
      ? Object.fromEntries(Object.entries(part).sort(([a], [b]) => (a < b ? -1 : 1)))
      : part,
  );
