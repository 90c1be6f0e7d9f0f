import type {
  GroupAction,
  ImportDecision,
  ImportGroup,
  VisitPattern,
} from '../../../supabase/functions/import-clients/wire';

/** What the user chose for a group. A field is absent until it is touched. */
export interface ImportChoice extends Partial<VisitPattern> {
  action?: GroupAction;
}

export interface Review {
  groups: ImportGroup[];
  /** By `group_id`. */
  choices: Record<string, ImportChoice>;
  /** Clients that were archived or removed since the groups were made. */
  blockedTargets: ReadonlySet<string>;
}

/** Null if the user must choose. */
export function defaultAction(group: ImportGroup, blocked = false): 'add' | 'update' | null {
  if (group.check_merge) return null;
  if (group.kind === 'new') return 'add';
  return group.kind === 'update' && !blocked ? 'update' : null;
}

export const isUpdateBlocked = ({ existing_client_id }: ImportGroup, { blockedTargets }: Review): boolean =>
  existing_client_id !== null && blockedTargets.has(existing_client_id);

export function effectiveAction(group: ImportGroup, review: Review): GroupAction | null {
  const chosen = review.choices[group.group_id]?.action;
  const blocked = isUpdateBlocked(group, review);
  if (chosen === 'update' && blocked) return null;
  return chosen ?? defaultAction(group, blocked);
}

/** How many groups still need a choice, and how many clients the others add or update. */
export function tally(review: Review): { undecided: number; toWrite: number } {
  let undecided = 0;
  let toWrite = 0;
  for (const group of review.groups) {
    const action = effectiveAction(group, review);
    if (action === null) undecided += 1;
    else if (action === 'split') toWrite += group.record_ids.length;
    else if (action !== 'skip') toWrite += 1;
  }
  return { undecided, toWrite };
}

export const decisionsOf = (review: Review): ImportDecision[] =>
  review.groups.flatMap((group) => {
    const action = effectiveAction(group, review);
    return action ? { group_id: group.group_id, ...review.choices[group.group_id], action } : [];
  });

/** The day and frequency of a group or member. The user's choice comes first, even "none". */
export function effectivePattern(own: VisitPattern, choice: ImportChoice = {}): VisitPattern {
  const { weekday = own.weekday, frequency_days = own.frequency_days } = choice;
  return { weekday, frequency_days };
}

/** Whether an action sets day and frequency. An update only sets what the client lacks. */
export function settableBy(action: GroupAction | null, { existing }: ImportGroup) {
  const sets = (present: number | null = null) =>
    action === 'add' || action === 'split' || (action === 'update' && present === null);
  return { day: sets(existing?.preferred_day_of_week), frequency: sets(existing?.service_frequency_days) };
}
