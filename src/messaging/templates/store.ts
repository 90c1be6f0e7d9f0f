import { z } from 'zod';
import { getCachedBusinessId, getCachedRole, getCachedUserId, onAuthCachesCleared } from '@/core/identity';
import { withTimeout } from '@/core/net';
import { readCopy } from '@/core/offline/readCopy';
import { storage } from '@/platform/storage';
import { renderMessageTemplate } from './render';
import { fetchMessageTemplates } from './templateData';
import {
  type MessageTemplateMap,
  type MessageTemplateType,
  type MessageVars,
  normalizeMessageTemplates,
} from '../../../supabase/functions/_shared/templates/templateTypes';
import { CLIENT_TEXT_LOCALE } from './words';

// Keeps the business's own wordings in memory and on the phone, so that a text is ready at once, also offline.
// Nothing here throws: at worst a text goes out in the standard wording.

const KEY = 'tavrel.messageTemplates.v1';
const FRESH_MS = 300_000;
const BACK_OFF_MS = 60_000;
const COLD_WAIT_MS = 3000;

const DeviceCopy = z.object({
  businessId: z.string(),
  templates: z.unknown().transform(normalizeMessageTemplates),
});

let entry: { businessId: string; templates: MessageTemplateMap; freshUntil: number } | undefined;
/** Rises with `setMessageTemplatesCache`, and when the member signs out. Reads that began before are then ignored. */
let generation = 0;
const reads = new Map<string, Promise<void>>();
let warmUp: Promise<unknown> | undefined;
let writes = Promise.resolve();

const currentBusiness = () => (getCachedRole() ? (getCachedBusinessId() ?? getCachedUserId()) : null);
const currentEntry = () => (entry?.businessId === currentBusiness() ? entry : undefined);

/** Call it before a read. The returned function tells whether the result still counts. */
function watchForChanges(businessId: string): () => boolean {
  const atStart = generation;
  return () => generation === atStart && currentBusiness() === businessId;
}

/** Runs the writes one after another, so that the last one wins. */
function write(task: () => Promise<void>): void {
  writes = writes.then(task).catch(() => {});
}

function keep(businessId: string, templates: MessageTemplateMap): void {
  entry = { businessId, templates, freshUntil: Date.now() + FRESH_MS };
  write(() => storage.set(KEY, JSON.stringify({ businessId, templates })));
}

async function loadDeviceCopy(businessId: string): Promise<void> {
  const stillCounts = watchForChanges(businessId);
  const copy = DeviceCopy.safeParse(await readCopy(KEY)).data;
  if (copy?.businessId === businessId && stillCounts() && !currentEntry()) entry = { ...copy, freshUntil: 0 };
}

async function refreshFromServer(businessId: string): Promise<void> {
  const stillCounts = watchForChanges(businessId);
  const templates = await fetchMessageTemplates(businessId).catch(() => null);
  if (!stillCounts()) return;
  if (templates) keep(businessId, templates);
  else entry = { businessId, templates: getCachedMessageTemplates(), freshUntil: Date.now() + BACK_OFF_MS };
}

export const getCachedMessageTemplates = (): MessageTemplateMap => currentEntry()?.templates ?? {};

/** Reads the server now, or joins the read that is running. */
export async function refreshMessageTemplates(): Promise<void> {
  const businessId = currentBusiness();
  if (!businessId) return;
  if (!reads.has(businessId)) {
    const read = refreshFromServer(businessId).finally(() => {
      if (reads.get(businessId) === read) reads.delete(businessId);
    });
    reads.set(businessId, read);
  }
  await reads.get(businessId);
}

/** Returns the phone's wordings, and refreshes old ones afterwards. If there are none, waits briefly for the server. */
export async function ensureMessageTemplates(): Promise<MessageTemplateMap> {
  const businessId = currentBusiness();
  if (!businessId) return {};
  if (!currentEntry()) await loadDeviceCopy(businessId);
  const known = currentEntry();
  if (!known) await withTimeout(refreshMessageTemplates(), COLD_WAIT_MS).catch(() => {});
  else if (Date.now() > known.freshUntil) void refreshMessageTemplates();
  return getCachedMessageTemplates();
}

/** For screens from which a text may soon be written. */
export function warmMessageTemplates(): void {
  warmUp ??= ensureMessageTemplates().finally(() => (warmUp = undefined));
}

/** Call it when the wordings were saved, or read elsewhere. */
export function setMessageTemplatesCache(businessId: string, templates: unknown): void {
  generation += 1;
  keep(businessId, normalizeMessageTemplates(templates));
}

export async function composeMessage(type: MessageTemplateType, vars: MessageVars): Promise<string> {
  return renderMessageTemplate(type, vars, await ensureMessageTemplates(), CLIENT_TEXT_LOCALE);
}

onAuthCachesCleared(() => {
  generation += 1;
  entry = undefined;
  reads.clear();
  write(() => storage.remove(KEY));
});
