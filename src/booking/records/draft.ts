import { z } from 'zod';
import type { ClientProperty } from '@/clients/properties/properties';
import { getCachedUserId } from '@/core/identity';
import { jobToLineItems } from '@/invoicing/lines/jobLines';
import type { LineItem } from '@/invoicing/lines/lineItems';
import { exclusively } from '@/platform/lock';
import { storage } from '@/platform/storage';
import type { EndCondition } from '@/jobs/fields/endCondition';
import type { BookingClient } from '../types';
import { isQuickAddOrderReceipt, type QuickAddOrderReceipt } from './orderReceipt';

/** What was entered for a booking, kept so that it can be picked up after an interruption. */
export interface QuickAddDraft extends OlderPrices {
  /** In milliseconds since the epoch. */
  savedAt: number;
  /** The id for the job. A repeat with the same id can't book twice. */
  bookingId?: string;
  /** The id that the quote gets, however often it is confirmed. */
  newQuoteId?: string;
  sentService?: string | null;
  step?: number;
  client?: BookingClient | null;
  selectedLocationId?: string | null;
  selectedProperty?: ClientProperty | null;
  serviceName?: string;
  duration?: string;
  notes?: string;
  serviceNotes?: string;
  frequency?: string | null;
  defaultFrequency?: string | null;
  isOneOff?: boolean;
  endCondition?: EndCondition | null;
  lines?: LineItem[];
  seasonal?: boolean;
  billingDay?: number;
  isQuote?: boolean;
  isSeasonalQuote?: boolean;
  selectedQuoteId?: string | null;
  assignedTo?: string | null;
  date?: string;
  manualTimeEnabled?: boolean;
  manualTimeText?: string;
  /** Set once the phone knows that the job is saved. */
  orderReceipt?: QuickAddOrderReceipt | null;
  bushNoteId?: string | null;
}

/** What earlier versions of the app stored in place of `lines`. */
interface OlderPrices {
  /** The price without the extras. */
  price?: unknown;
  extraItems?: unknown;
  unitLineItems?: unknown;
  isUnitBillingService?: boolean;
}

const PREFIX = '@tavrel_quickadd_draft_';
const LIFE_MS = 2 * 60 * 60_000;
const CLOCK_SLACK_MS = 60_000;

/** Runs tasks in the order of the calls, or a late save could bring back a removed draft. */
async function withOwnKey<T>(task: (key: string) => Promise<T>): Promise<T> {
  const userId = getCachedUserId();
  if (!userId) throw new Error('Not signed in');
  return exclusively(PREFIX, () => task(PREFIX + userId));
}

/** Never fails. */
export const saveQuickAddDraft = (draft: QuickAddDraft): Promise<void> =>
  withOwnKey((key) => storage.set(key, JSON.stringify(draft))).catch(() => {});

/** Never fails. Ask `planQuickAddDraftRestore` before trusting its fields. */
export const loadQuickAddDraft = (): Promise<QuickAddDraft | null> =>
  withOwnKey(async (key) => {
    const draft = await read(key);
    if (!draft || isAlive(draft)) return draft;
    await storage.remove(key);
    return null;
  }).catch(() => null);

export async function clearQuickAddDraft(strict = false): Promise<void> {
  try {
    await withOwnKey((key) => storage.remove(key));
  } catch (failure) {
    if (strict) throw failure;
  }
}

/** Removes the draft if it is this booking's, and leaves a later booking's alone. Never fails. */
export const clearDraftOfBooking = (id: string): Promise<void> =>
  withOwnKey(async (key) => {
    const draft = await read(key);
    if (draft?.bookingId === id || draft?.orderReceipt?.jobId === id) await storage.remove(key);
  }).catch(() => {});

const read = async (key: string) => JSON.parse((await storage.get(key)) ?? 'null') as QuickAddDraft | null;

function isAlive({ savedAt }: QuickAddDraft): boolean {
  const ageMs = Date.now() - savedAt;
  return Number.isFinite(savedAt) && ageMs <= LIFE_MS && ageMs >= -CLOCK_SLACK_MS;
}

export interface DraftRestorePlan {
  client: BookingClient;
  /** The service step, or the frequency step. */
  step: 2 | 3;
}

const filled = z.string().trim().min(1);

const Resumable = z.object({
  client: z.object({ id: filled, name: filled }),
  serviceName: z.string().nullish(),
  manualTimeEnabled: z.boolean().nullish(),
  manualTimeText: z.string().nullish(),
  orderReceipt: z.custom(isQuickAddOrderReceipt).nullish(),
  bushNoteId: z.string().min(1).nullish(),
  lines: z
    .array(z.object({ id: z.string(), description: z.string(), rate: z.number(), amount: z.number() }))
    .nullish(),
});

/** Null for a draft that can't be picked up. */
export function planQuickAddDraftRestore(draft: QuickAddDraft): DraftRestorePlan | null {
  if (!Resumable.safeParse(draft).success || draft.seasonal || draft.isSeasonalQuote) return null;
  const { client, bushNoteId, serviceName, isQuote, isOneOff } = draft;
  const receiptNoteId = draft.orderReceipt?.bushNoteId;
  if (receiptNoteId && bushNoteId && receiptNoteId !== bushNoteId) return null;
  if (!client || client.archived === true) return null;
  return { client, step: serviceName?.trim() && !isQuote && !isOneOff ? 3 : 2 };
}

export function linesFromQuickAddDraft(draft: QuickAddDraft): LineItem[] {
  if (Array.isArray(draft.lines)) return draft.lines;
  const service_type = draft.serviceName ?? '';
  const unit_line_items = listOf(OlderUnitLine, draft.unitLineItems);
  if (draft.isUnitBillingService && unit_line_items.length) {
    return jobToLineItems({ service_type, unit_line_items });
  }
  const extra_items = listOf(OlderExtra, draft.extraItems);
  const price = extra_items.reduce((sum, extra) => sum + extra.price, figure.parse(draft.price));
  return jobToLineItems({ service_type, extra_items, price });
}

const text = z.string().catch('');
const figure = z.coerce.number().catch(0);

const OlderExtra = z.object({ description: text, price: figure });
const OlderUnitLine = z.object({
  description: text,
  support_code: text,
  quantity: figure,
  unit: z.string().catch('EA'),
  unit_price: figure,
  total: figure,
  unit_duration: figure,
});

/** An entry that isn't an object counts as an empty one. */
const listOf = <Entry>(shape: z.ZodType<Entry>, stored: unknown): Entry[] =>
  Array.isArray(stored) ? stored.map((entry) => shape.safeParse(entry).data ?? shape.parse({})) : [];
