import { z } from 'zod';
import { storage } from '@/platform/storage';
import type { FrequencyChangeBook, FrequencyChangeCandidate as Candidate } from '../types';
import { headIds } from './selection';
import type { FlowValues } from './store';

// If a draft is lost, the user only has to choose again. So a failure of the phone's storage isn't reported.

const DRAFT_KEY = '@change_frequency_draft:';
const KEPT_MS = 7 * 24 * 60 * 60 * 1000;

const draftSchema = z.object({
  selected: z.array(z.string()),
  chips: z.array(z.string()),
  target: z.string().nullable(),
  rule: z.enum(['fit', 'keep']),
  savedAt: z.number(),
});
type FrequencyChangeDraft = z.infer<typeof draftSchema>;

/** The values of a recent draft, without series that are blocked or already changed. */
export async function readDraft(book: FrequencyChangeBook): Promise<Partial<FlowValues>> {
  try {
    const draft = draftSchema.parse(JSON.parse((await storage.get(DRAFT_KEY + book.business_id)) ?? 'null'));
    // The draft is still stored if a change was started, but the backend's answer got lost. Some series may then have
    // the new frequency already.
    const isDone = (series: Candidate) => series.in_last_change && series.frequency === draft.target;
    const open = new Set(headIds(book.candidates.filter((series) => !series.blocked && !isDone(series))));
    const selected = new Set(draft.selected.filter((id) => open.has(id)));
    if (!selected.size || Date.now() - draft.savedAt >= KEPT_MS) return {};
    const { chips, target, rule } = draft;
    return { selected, chips: new Set(chips), target, rule, draftRestored: selected.size };
  } catch {
    return {};
  }
}

export async function removeDraft({ book }: FlowValues): Promise<void> {
  if (book) await storage.remove(DRAFT_KEY + book.business_id).catch(() => {});
}

export const isDrafting = ({ ownsDraft, continuing, step }: FlowValues): boolean =>
  ownsDraft && !continuing && step !== 'progress';

/** Stores the selection while the user is making one. An empty selection removes the draft. */
export async function keepDraft(values: FlowValues): Promise<void> {
  const { book, selected, chips, target, rule } = values;
  if (!book || !isDrafting(values)) return;
  if (!selected.size) return removeDraft(values);
  const draft: FrequencyChangeDraft = {
    selected: [...selected],
    chips: [...chips],
    target,
    rule,
    savedAt: Date.now(),
  };
  await storage.set(DRAFT_KEY + book.business_id, JSON.stringify(draft)).catch(() => {});
}
