import { Refusal } from '../answer.ts';
import { callerId, type Server } from '../clients.ts';
import { membershipsOf } from '../staff.ts';
import { CREW_REFUSALS, crewPasswordProblem } from './accountRules.ts';

/** The response has the text as its `code` too, as the app looks there before it looks in `error`. */
export const refusal = (reason: keyof typeof CREW_REFUSALS, status = 400) =>
  new Refusal(CREW_REFUSALS[reason], CREW_REFUSALS[reason], status);

/**
 * Returns the business whose owner sends the request. Refuses other users with status 403. The app's `withAuthRetry`
 * could sign the user out after a 403, but the app doesn't use it for these requests.
 */
export async function businessOfOwner(request: Request, server: Server): Promise<string> {
  const id = await callerId(request, server);
  if (!id) throw refusal('notSignedIn', 401);
  const memberships = await membershipsOf(server, id);
  if (!memberships.some(({ business_id }) => business_id === id)) throw refusal('notOwner', 403);
  return id;
}

export function checkedPassword(password: unknown): string {
  const problem = crewPasswordProblem(password);
  if (problem === 'missing') throw refusal('passwordMissing');
  if (problem === 'too_short') throw refusal('passwordTooShort');
  if (problem === 'too_long') throw refusal('passwordTooLong');
  return password as string;
}

/** Finds a member of the office or crew by name. Names match if `spelling` returns the same text for both. */
export async function memberNamed(server: Server, business_id: string, name: string, spelling = comparable) {
  const { data: members } = await server
    .from('business_members')
    .select('user_id, display_name, is_active')
    .eq('business_id', business_id)
    .neq('role', 'admin')
    .throwOnError();
  return members.find(({ display_name }) => spelling(display_name ?? '') === spelling(name));
}

/** Capitals and the way accents are typed don't matter. */
export const comparable = (name: string) => name.trim().normalize().toLowerCase();

/**
 * Whether the member also belongs to another business. Then `business_id` may not set the member's password, as it
 * gives access to both businesses.
 */
export async function worksElsewhere(server: Server, user_id: string, business_id: string) {
  const { data: others } = await server
    .from('business_members')
    .select('id')
    .eq('user_id', user_id)
    .neq('business_id', business_id)
    .limit(1)
    .throwOnError();
  return others.length > 0;
}

/** Members sign in by name, so the e-mail address is made up. */
export async function addLogin(server: Server, id: string, name: string | null, password: string) {
  const email = `${id}@team.invalid`;
  const { error } = await server.auth.admin.createUser({ id, email, password, email_confirm: true });
  throwPasswordError(error);
  await server.from('profiles').insert({ id, full_name: name }).throwOnError();
}

/** Throws the sign-in service's error about a new password, if there is one. */
export function throwPasswordError(error: { code?: string } | null): void {
  if (error) throw error.code === 'weak_password' ? refusal('passwordWeak') : error;
}
