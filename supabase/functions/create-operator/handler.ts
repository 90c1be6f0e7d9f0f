import { isAuthError } from '@supabase/supabase-js';
import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient, type Server } from '../_shared/clients.ts';
import { crewNameProblem, MAX_CREW_NAME_LENGTH } from '../_shared/crew/accountRules.ts';
import {
  addLogin,
  businessOfOwner,
  checkedPassword,
  memberNamed,
  refusal,
  worksElsewhere,
} from '../_shared/crew/logins.ts';
import { limit } from '../_shared/limits.ts';
import { storableText } from '../_shared/storable.ts';

const Body = z.object({
  name: z.string(),
  email: z.unknown(),
  password: z.unknown(),
  team_label: z.string().nullish(),
  is_crew_account: z.unknown(),
  color: z
    .string()
    .regex(/^#[\da-f]{6}$/i)
    .nullish(),
  account_role: z.unknown(),
});

const MOST_A_DAY = 50;

/**
 * Adds a member to the caller's business. The member signs in with the owner's e-mail address, their own name and a
 * password.
 */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const business_id = await businessOfOwner(request, server);
  const body = await bodyOf(request, Body).catch(() => {
    throw refusal('invalidRequest');
  });
  const { password, ...member } = checked(body);
  const known = await memberNamed(server, business_id, member.display_name);
  if (known && !(await checkMayReturn(server, business_id, known.user_id))) throw refusal('nameTaken', 409);

  // Some limits are per member. Without this limit, an owner could get around them by adding members.
  await limit(server, { kind: 'login', subject: business_id, most: MOST_A_DAY, minutes: 24 * 60 });

  const user_id = known?.user_id ?? crypto.randomUUID();
  try {
    await addLogin(server, user_id, member.display_name, password);
    await server
      .from('business_members')
      .upsert({ ...member, business_id, user_id, is_active: true }, { onConflict: 'business_id,user_id' })
      .throwOnError();
  } catch (error) {
    // This member had deleted their account, and another request has just added them again. The login belongs to that
    // request, so it isn't removed.
    if (await hasLoginOfOther(server, user_id, error)) throw refusal('nameTaken', 409);
    const { code } = error as { code?: string };
    // If this fails too, what is left does no harm: a login without a business, or a complete member, whom the owner
    // sees in the team.
    await removeLogin(server, user_id, !known).catch(() => {});
    throw code === '23505' ? refusal('nameTaken', 409) : error;
  }
  return Response.json({ success: true, operator_id: user_id });
};

function checked({
  name,
  email,
  team_label,
  is_crew_account,
  color,
  account_role,
  ...body
}: z.output<typeof Body>) {
  if (email || is_crew_account !== true) throw refusal('noInvitations');
  if (account_role !== 'operator' && account_role !== 'office') throw refusal('unknownRole');
  const problem = crewNameProblem(name);
  if (problem) throw refusal(problem === 'unsupported' ? 'nameCharacters' : 'nameLength');
  const password = checkedPassword(body.password);
  const label = storableText(team_label ?? '').trim();
  if (label.length > MAX_CREW_NAME_LENGTH) throw refusal('labelLength');
  return {
    password,
    display_name: name.trim().normalize(),
    team_label: label || null,
    color: color?.toLowerCase() ?? null,
    role: account_role,
  };
}

/** A member who deleted their account can be added again, and gets their old hours and visits back. */
async function checkMayReturn(server: Server, business_id: string, user_id: string): Promise<boolean> {
  const { error } = await server.auth.admin.getUserById(user_id);
  return error?.status === 404 && !(await worksElsewhere(server, user_id, business_id));
}

/**
 * If two requests make the login at once, the sign-in service tells the later one only that its database failed. Throws
 * `error` if nobody can say whose login it is, as that of another request must not be removed.
 */
async function hasLoginOfOther(server: Server, user_id: string, error: unknown): Promise<boolean> {
  if (!isAuthError(error)) return false;
  if (error.status !== 500) return error.code === 'email_exists';
  const { error: missing } = await server.auth.admin.getUserById(user_id);
  if (missing && missing.status !== 404) throw error;
  return !missing;
}

/** Removes a new membership first: without a login, it would be a member who can't sign in. */
async function removeLogin(server: Server, user_id: string, isNew: boolean): Promise<void> {
  if (isNew) await server.from('business_members').delete().eq('user_id', user_id).throwOnError();
  await server.auth.admin.deleteUser(user_id);
}
