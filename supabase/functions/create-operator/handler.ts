import type { SupabaseClient } from '@supabase/supabase-js';
import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { crewNameProblem, MAX_CREW_NAME_LENGTH } from '../_shared/crew/accountRules.ts';
import { addLogin, businessOfOwner, checkedPassword, memberNamed, refusal } from '../_shared/crew/logins.ts';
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

/** Gives somebody a login to the caller's business: with its e-mail address, their name and a password. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const business_id = await businessOfOwner(request, server);
  const body = await bodyOf(request, Body).catch(() => {
    throw refusal('invalidRequest');
  });
  const { password, ...member } = checked(body);
  if (await memberNamed(server, business_id, member.display_name)) throw refusal('nameTaken', 409);

  const user_id = crypto.randomUUID();
  try {
    await addLogin(server, user_id, member.display_name, password);
    await server
      .from('business_members')
      .insert({ ...member, business_id, user_id })
      .throwOnError();
  } catch (error) {
    // Should that fail too, a login is left that belongs nowhere, or a whole member, whom the owner then sees.
    await removeLogin(server, user_id).catch(() => {});
    // Two phones at once
    throw (error as { code?: string }).code === '23505' ? refusal('nameTaken', 409) : error;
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

/** The membership first: without a login, it would be a member who can't sign in. */
async function removeLogin(server: SupabaseClient, user_id: string): Promise<void> {
  await server.from('business_members').delete().eq('user_id', user_id).throwOnError();
  await server.auth.admin.deleteUser(user_id);
}
