import type { Server } from '../_shared/clients.ts';
import type { ConfirmRefusal, ImportAnswers, ImportDecision, SentSource } from './wire.ts';
import { Refusal, type Env } from '../_shared/answer.ts';
import { geocoded, MOST_A_CALL } from './geocode.ts';
import { rematchedGroups, groupsByModel, groupsByRules } from './groups.ts';
import { fetchKnownClients } from './matching/knownClients.ts';
import { modelFor } from '../_shared/model.ts';
import { planOf } from './plan.ts';
import { readSources } from './reading/sources.ts';
import {
  fetchSession,
  groupListOf,
  savePlaces,
  openSession,
  replaceGroups,
  type Caller,
  type Session,
} from './sessions.ts';

// The app waits 150 s for `extract`, in which the model gets 100 s, and the look-up of addresses ends after 120 s.
// The app waits 130 s for `match`, in which the look-up of addresses gets 45 s, and the model 70 s.
const READ_UNTIL_MS = 120_000;
const GEOCODE_IN_CHECK_MS = 45_000;
const CONFIRM_TRIES = 5;

export interface Context {
  server: Server;
  env: Env;
  caller: Caller;
}

interface Choice {
  revision: string;
  decisions: ImportDecision[];
}

export async function extract(
  sources: SentSource[],
  { server, env, caller }: Context,
): Promise<ImportAnswers['extract']> {
  const until = Date.now() + READ_UNTIL_MS;
  const model = await modelFor('reading', caller.member, { server, env });
  const { records: read, emptySources } = await readSources(sources, caller, model);
  const clientsReadAt = new Date();
  // Reading a long list takes most of a call's processor time, so its addresses are left to `match`.
  const isLong = read.length > MOST_A_CALL;
  const [{ records, left }, clients] = await Promise.all([
    isLong
      ? { records: read, left: read.filter(({ address }) => address).length }
      : geocoded(read, caller, { server, env }, Math.max(0, until - Date.now())),
    fetchKnownClients(server, caller.business),
  ]);
  const session = await openSession(
    server,
    caller,
    groupsByRules(records, clients, caller.texts),
    clientsReadAt,
  );
  const { groups, revision } = groupListOf(session);
  return {
    session_id: session.id,
    preview: { groups, revision },
    empty_sources: emptySources,
    addresses_left: left,
  };
}

/**
 * Looks up the remaining addresses, and groups the records again, with the model if the caller may use it. New groups
 * make those on screen outdated, so with `inParts` only the last call groups the records.
 */
export async function match(
  session: Session,
  inParts: boolean,
  { server, env, caller }: Context,
): Promise<ImportAnswers['match']> {
  if (session.status !== 'open') return groupListOf(session);
  const read = session.groups
    .flatMap((group) => group.records)
    .toSorted((a, b) => Number(a.id) - Number(b.id));
  const { records, left } = await geocoded(read, caller, { server, env }, GEOCODE_IN_CHECK_MS);
  if (inParts && left > 0) {
    await savePlaces(server, session, records);
    return { addresses_left: left };
  }
  const [clients, model] = await Promise.all([
    fetchKnownClients(server, caller.business),
    modelFor('matching', caller.member, { server, env }),
  ]);
  const byModel = model && (await groupsByModel(records, clients, caller.texts, model));
  const groups = byModel ?? groupsByRules(records, clients, caller.texts);
  return groupListOf(
    still(await replaceGroups(server, session, groups, byModel ? 'model' : 'rules'), caller),
  );
}

export async function confirm(
  session: Session,
  choice: Choice,
  context: Context,
): Promise<ImportAnswers['confirm'] | ConfirmRefusal> {
  const { server, caller } = context;
  for (let tries = 0; tries < CONFIRM_TRIES; tries++) {
    const outcome = await checkAndWrite(session, choice, context);
    if (outcome.code === 'import_unchecked_clients') continue; // added between the check and the write
    if (outcome.code !== 'import_groups_changed') return outcome;
    return { ...outcome, ...groupListOf(still(await fetchSession(server, session.id), caller)) };
  }
  throw new Error('Clients kept being added while an import was confirmed');
}

async function checkAndWrite(session: Session, { revision, decisions }: Choice, context: Context) {
  const { server, caller } = context;
  // If the import was confirmed before, or its groups have changed since, `confirm_import` writes nothing and needs no
  // plan. It then returns the earlier answer, or why it refuses.
  const isCurrent = session.status === 'open' && session.revision === revision;
  const checked = isCurrent ? await recheck(session, context) : [];
  const { data } = await server
    .rpc('confirm_import', {
      p_session: session.id,
      p_revision: revision,
      p_decisions: Object.fromEntries(decisions.map(({ group_id, ...decision }) => [group_id, decision])),
      p_plan: isCurrent ? planOf(session.groups, decisions, caller.texts) : {},
      p_checked: checked,
    })
    .throwOnError();
  return data;
}

/**
 * Compares the groups with clients that were added while the list was on screen. If some match, the groups get a new
 * revision. Returns the added clients' ids.
 */
async function recheck(session: Session, { server, caller }: Context): Promise<string[]> {
  const latecomers = await fetchKnownClients(server, caller.business, session.created_at);
  const groups = rematchedGroups(latecomers, session.groups, caller.texts);
  if (groups) await replaceGroups(server, session, groups, groupListOf(session).match);
  return latecomers.map(({ id }) => id);
}

export async function undo(session: Session, { server, caller }: Context): Promise<ImportAnswers['undo']> {
  const { data } = await server.rpc('undo_import', { p_session: session.id }).throwOnError();
  if (!data) throw new Refusal('import_not_confirmed', caller.texts.notImported);
  return data;
}

function still(session: Session | null, { texts }: Caller): Session {
  if (!session) throw new Refusal('import_expired', texts.expired);
  return session;
}
