import type { Server } from '../_shared/clients.ts';
import type { MatchedGroups } from './wire.ts';
import type { Group } from './groups.ts';
import type { ClientRecord } from './records.ts';
import { textsIn, type Texts } from './texts.ts';
import { limitStored } from '../_shared/limits.ts';
import { isStaff, membershipsOf } from '../_shared/staff.ts';

/** Older imports are deleted whenever a new one begins, as they hold people's details. */
const KEPT_DAYS = 7;
/** Ten of the longest lists */
const KILOBYTES_A_DAY = 60_000;

export interface Caller {
  member: string;
  business: string;
  country: string | null;
  home: { lat: number; lng: number } | null;
  texts: Texts;
}

export interface Session {
  id: string;
  user_id: string;
  revision: string;
  status: 'open' | 'confirmed' | 'undone';
  groups: Group[];
  answer: { match?: string } | null;
  /** The groups were compared with the clients that existed at this time. */
  created_at: string;
}

const SESSION = 'id, user_id, revision, status, groups, answer, created_at';

/** Null unless the member is the business's owner or works in its office. */
export async function fetchCaller(server: Server, member: string, business: string): Promise<Caller | null> {
  const [memberships, { data: profiles }] = await Promise.all([
    membershipsOf(server, member),
    server
      .from('profiles')
      .select('id, language, country, home_lat, home_lng')
      .in('id', [member, business])
      .throwOnError(),
  ]);
  if (!memberships.filter(isStaff).some(({ business_id }) => business_id === business)) return null;
  const { country, home_lat: lat, home_lng: lng } = profiles.find(({ id }) => id === business)!;
  const texts = textsIn(profiles.find(({ id }) => id === member)?.language);
  return { member, business, country, home: lat && lng ? { lat, lng } : null, texts };
}

export async function fetchSession(server: Server, id: string): Promise<Session | null> {
  const { data } = await server
    .from('import_sessions')
    .select(SESSION)
    .eq('id', id)
    .maybeSingle()
    .throwOnError();
  return data;
}

export async function openSession(
  server: Server,
  { member, business }: Caller,
  groups: Group[],
  clientsReadAt: Date,
): Promise<Session> {
  const stored = { kind: 'import_kilobytes', subject: business, most: KILOBYTES_A_DAY, stored: groups };
  await limitStored(server, stored);
  const sessions = () => server.from('import_sessions');
  const before = new Date(Date.now() - KEPT_DAYS * 86_400_000).toISOString();
  const session: Session = {
    id: crypto.randomUUID(),
    user_id: business,
    revision: crypto.randomUUID(),
    status: 'open',
    groups,
    answer: null,
    created_at: clientsReadAt.toISOString(),
  };
  await Promise.all([
    sessions()
      .insert({ ...session, member_id: member })
      .throwOnError(),
    sessions().delete().lt('created_at', before).throwOnError(),
  ]);
  return session;
}

/** Returns the session as it is afterwards. If a confirm or another check came first, nothing is replaced. */
export async function replaceGroups(
  server: Server,
  session: Session,
  groups: Group[],
  match: string,
): Promise<Session | null> {
  // Begins at the end, where the latest changes are: comparing thousands of groups takes a fifth of a call's processor
  // time.
  const isOther = (group: Group, i: number) => JSON.stringify(group) !== JSON.stringify(session.groups[i]);
  const isSame = groups.length === session.groups.length && groups.findLastIndex(isOther) < 0;
  const change = { answer: { match }, ...(!isSame && { groups, revision: crypto.randomUUID() }) };
  const { data } = await server
    .from('import_sessions')
    .update(change)
    .match({ id: session.id, revision: session.revision, status: 'open' })
    .select('id')
    .throwOnError();
  return data.length ? { ...session, ...change } : fetchSession(server, session.id);
}

/** Stores the places found so far. The groups on screen and their revision stay the same. */
export async function savePlaces(
  server: Server,
  { id, revision, groups }: Session,
  records: ClientRecord[],
): Promise<void> {
  const byId = new Map(records.map((record) => [record.id, record]));
  const placed = groups.map((group) => ({ ...group, records: group.records.map((r) => byId.get(r.id)!) }));
  await server
    .from('import_sessions')
    .update({ groups: placed })
    .match({ id, revision, status: 'open' })
    .throwOnError();
}

export const groupListOf = ({ groups, revision, answer }: Session): MatchedGroups => ({
  groups: groups.map(({ shown }) => shown),
  revision,
  match: answer?.match ?? 'rules',
});
