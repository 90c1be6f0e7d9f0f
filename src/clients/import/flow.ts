import { toast } from '@/core/dialogs';
import { humanizeDbError } from '@/core/dbErrors';
import { getCachedBusinessId } from '@/core/identity';
import { logger } from '@/core/logging/logger';
import { ensureModelConsent } from '@/core/modelConsent';
import { messageOf, pause } from '@/core/net';
import { t } from '@/i18n/messages';
import { addTextSource } from './adding';
import { callImport, ImportCallError } from './callImport';
import { decisionsOf, tally } from './decisions';
import { confirmFailureText, extractionFailureText } from './failures';
import { isTitledTable, visualCount } from './limits';
import { confirmReply, extractReply, matchReply, undoReply } from './replies';
import type { ImportState, ImportStore } from './store';
import type { ImportGroup } from '../../../supabase/functions/import-clients/wire';

// The steps of an import that call the service: read, check for duplicates, confirm, undo.

const EXTRACT_MS = 150_000;
const MATCH_MS = 130_000;
const WRITE_MS = 30_000;
/** The pause before a second try, so that the phone can find a signal again. */
const SIGNAL_GAP_MS = 10_000;
const LOGGED_LENGTH = 80;

/** New groups reset the choices made for the old ones. */
const showing = (groups: ImportGroup[], revision: string | null) => ({
  groups,
  revision,
  choices: {},
  expandedId: null,
});

export async function handleExtract(store: ImportStore): Promise<void> {
  // Nobody expects a list to be left out because it was typed, but not added yet.
  await addTextSource(store);
  const isRefused = !!store.get().pastedText.trim();
  if (isRefused) return;
  const businessId = getCachedBusinessId();
  const { phase, sources: added } = store.get();
  if (!businessId || !added.length || phase !== 'input') return;
  const sources = added.map(({ format, content, label }) => ({ format, data: content, label }));
  const hasLeft = store.watchLeaving();
  const visual = visualCount(added);
  store.set({ phase: 'processing', message: null });
  // Tables with titles can be read without a language model, so the user isn't asked for consent yet.
  const isAllowed =
    added.every(isTitledTable) || (await ensureModelConsent('reading', { isNeeded: visual > 0 }));
  if (hasLeft()) return;
  if (visual && !isAllowed) {
    store.set({ phase: 'input', message: t('clients.importNeedsAi') });
    return;
  }
  logger.logEvent('import_native_extract', { sources: added.length, visual });
  try {
    const reply = await callImport({ action: 'extract', target_user_id: businessId, sources }, EXTRACT_MS);
    if (hasLeft()) return;
    const { session_id, preview, empty_sources, addresses_left } = extractReply.parse(reply);
    if (!session_id || !preview.groups?.length) throw new Error(t('clients.importNoClientsRead'));
    store.set({
      ...showing(preview.groups, preview.revision),
      sessionId: session_id,
      blockedTargets: new Set(),
      filter: 'all',
      message: empty_sources.length
        ? t('clients.importNoClientsIn', { sources: empty_sources.join(' · ') })
        : null,
      phase: 'preview',
      addressesLeft: addresses_left,
    });
    void runMatch(store, session_id);
  } catch (error) {
    if (hasLeft()) return;
    const message = extractionFailureText(error);
    logger.logEvent('import_native_extract_fail', { error: message.slice(0, LOGGED_LENGTH) });
    store.set({ phase: 'input', message });
  }
}

/** Looks for duplicates, with a language model or by simple rules. If this fails, the groups can still be imported. */
async function runMatch(store: ImportStore, session_id: string): Promise<void> {
  const hasLeft = store.watchLeaving();
  const start = Date.now();
  const check = async () =>
    matchReply.parse(await callImport({ action: 'match', session_id, in_parts: true }, MATCH_MS));
  store.set({ isMatching: true, isMatchLimited: false });
  try {
    await ensureModelConsent('matching');
    // A failed request is sent once more. If only its answer was lost, the service continues where it was.
    const checkOn = () => check().catch(() => pause(SIGNAL_GAP_MS).then(check));
    let reply = await (store.get().addressesLeft ? checkOn() : check());
    while (reply.addresses_left && !hasLeft()) {
      store.set({ addressesLeft: reply.addresses_left });
      reply = await checkOn();
    }
    if (hasLeft()) return;
    const { groups, revision, match } = reply;
    logger.logEvent('import_native_match', { match, ms: Date.now() - start, groups: groups?.length ?? 0 });
    store.set({
      ...(groups && showing(groups, revision)),
      isMatching: false,
      isMatchLimited: match !== 'model',
    });
  } catch (failure) {
    if (hasLeft()) return;
    const error = messageOf(failure).slice(0, LOGGED_LENGTH);
    logger.logEvent('import_native_match_fail', { error, ms: Date.now() - start });
    store.set({ isMatching: false, isMatchLimited: true });
  }
}

export const backToSources = (store: ImportStore): void =>
  store.abandon({ phase: 'input', isMatching: false, message: null });

export function canConfirm(state: ImportState): boolean {
  const { undecided, toWrite } = tally(state);
  return !!state.revision && !state.isMatching && !state.isConfirming && undecided === 0 && toWrite > 0;
}

/** The sheet can't be closed meanwhile. */
export async function handleConfirm(store: ImportStore, onImported: () => void): Promise<void> {
  const state = store.get();
  const { sessionId: session_id, revision } = state;
  if (!session_id || !revision || !canConfirm(state)) return;
  store.set({ phase: 'processing', isConfirming: true, message: null });
  try {
    const decisions = decisionsOf(state);
    const reply = await callImport({ action: 'confirm', session_id, revision, decisions }, WRITE_MS);
    const result = confirmReply.parse(reply);
    logger.logEvent('import_native_confirmed', result);
    store.set({ phase: 'confirmed', isConfirming: false, result });
  } catch (error) {
    const refusal = error instanceof ImportCallError ? afterRefusal(error, state) : null;
    store.set({
      phase: 'preview',
      isConfirming: false,
      ...(refusal ?? { message: confirmFailureText(error) }),
    });
    if (refusal) return;
  }
  // Called after a failure too, as the clients may have been added.
  onImported();
}

/** The new state if nothing was written and the user must look again. Null for all other failures. */
function afterRefusal({ code, body }: ImportCallError, state: ImportState): Partial<ImportState> | null {
  if (code === 'import_update_target_gone') {
    const blockedTargets = new Set(state.blockedTargets);
    if (typeof body.client_id === 'string') blockedTargets.add(body.client_id);
    return { blockedTargets, message: t('clients.importTargetGone') };
  }
  const { groups, revision, match } = matchReply.parse(body);
  if (code !== 'import_groups_changed' || !groups) return null;
  return {
    ...showing(groups, revision),
    isMatchLimited: match !== 'model',
    message: t('clients.importListChanged'),
  };
}

/** `close` is called once all is undone. */
export async function handleUndo(
  store: ImportStore,
  onImported: () => void,
  close: () => void,
): Promise<void> {
  const { sessionId: session_id, result, isUndoing } = store.get();
  if (!session_id || !result || isUndoing) return;
  const hasLeft = store.watchLeaving();
  store.set({ isUndoing: true, message: null });
  try {
    const reply = await callImport({ action: 'undo', session_id }, WRITE_MS);
    // Called even if the sheet was closed meanwhile: the clients must disappear from the client list.
    onImported();
    if (hasLeft()) return;
    const { warnings, reverted, hard_deleted: hardDeleted, archived } = undoReply.parse(reply);
    logger.logEvent('import_native_undone', { warnings: warnings.length, reverted });
    if (warnings.length) {
      const message = t('clients.importPartlyUndone', { hardDeleted, archived });
      store.set({ isUndoing: false, result: { ...result, undoWarnings: warnings }, message });
      return;
    }
    close();
    toast(t(reverted > 0 ? 'clients.importUndoneWithUpdates' : 'clients.importUndone'));
  } catch (error) {
    if (hasLeft()) return;
    store.set({ isUndoing: false, message: humanizeDbError(error, t('clients.importUndoFailedGeneric')) });
  }
}
