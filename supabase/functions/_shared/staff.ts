import { Refusal } from './answer.ts';
import { signedInCaller, type Server } from './clients.ts';
import type { Row } from './database.ts';

export type Membership = Pick<
  Row<'business_members'>,
  'business_id' | 'user_id' | 'role' | 'can_autopay' | 'can_see_finances'
>;

const MEMBERSHIP_COLUMNS = 'business_id, user_id, role, can_autopay, can_see_finances';

/** Whether the member is the owner or works in the office, as `private.staff_of` in the database decides it. */
export const isStaff = <Member extends Pick<Membership, 'role'>>(member: Member | null): member is Member =>
  !!member && member.role !== 'operator';

/** Where the user works at present, in any role. */
export async function membershipsOf(server: Server, user_id: string): Promise<Membership[]> {
  const { data } = await server
    .from('business_members')
    .select(MEMBERSHIP_COLUMNS)
    .match({ user_id, is_active: true })
    .throwOnError();
  return data;
}

/** The user's membership in the business that the app shows them, as `private.current_membership` chooses it. */
export async function shownMembership(server: Server, user_id: string): Promise<Membership | null> {
  const { data } = await server
    .from('business_members')
    .select(MEMBERSHIP_COLUMNS)
    .match({ user_id, is_active: true })
    .order('created_at')
    .order('id')
    .throwOnError();
  return data.find(({ business_id }) => business_id === user_id) ?? data[0] ?? null;
}

/** For functions that cost money: refuses a caller who doesn't work for a business at present. */
export async function activeMember(request: Request, server: Server): Promise<Membership> {
  const member = await shownMembership(server, await signedInCaller(request, server));
  if (!member) throw new Refusal('not_a_member');
  return member;
}

/** Like `activeMember`, but also refuses crew. */
export async function activeStaffMember(request: Request, server: Server): Promise<Membership> {
  const member = await shownMembership(server, await signedInCaller(request, server));
  if (!isStaff(member)) throw notStaff();
  return member;
}

const notStaff = () => new Refusal('not_staff', 'Only the owner and the office can do that.');

/** The businesses in which the signed-in caller is the owner or works in the office. */
export async function staffBusinesses(request: Request, server: Server): Promise<string[]> {
  const memberships = await membershipsOf(server, await signedInCaller(request, server));
  return memberships.filter(isStaff).map(({ business_id }) => business_id);
}

/** Like `staffBusinesses`, but refuses a caller who has none, such as crew. */
export async function requireStaff(request: Request, server: Server): Promise<string[]> {
  const businessIds = await staffBusinesses(request, server);
  if (!businessIds.length) throw notStaff();
  return businessIds;
}

const NOT_FOUND = {
  clients: ['client_not_found', 'That client no longer exists.'],
  invoices: ['invoice_not_found', 'That invoice no longer exists.'],
  jobs: ['job_not_found', 'That job no longer exists.'],
} as const;

/** A whole row of one of these businesses. Another business's row is refused like one that doesn't exist. */
export async function rowOf<Table extends keyof typeof NOT_FOUND>(
  server: Server,
  table: Table,
  id: string,
  businessIds: string[],
): Promise<Row<Table>> {
  const read = server
    .from(table as 'invoices')
    .select()
    .eq('id', id)
    .in('user_id', businessIds);
  const { data } = await read.maybeSingle().throwOnError();
  const [code, text] = NOT_FOUND[table];
  if (!data) throw new Refusal(code, text);
  return data as Row<Table>;
}
