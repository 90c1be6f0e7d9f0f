import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { serverClient, type Server } from '../_shared/clients.ts';
import {
  addLogin,
  businessOfOwner,
  checkedPassword,
  refusal,
  throwPasswordError,
  worksElsewhere,
} from '../_shared/crew/logins.ts';

const Body = z.object({ crewMemberId: z.guid(), newPassword: z.unknown() });

/** Sets a new password for a member of the caller's team, often because their phone is lost. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const businessId = await businessOfOwner(request, server);
  const { crewMemberId, newPassword } = await bodyOf(request, Body).catch(() => {
    throw refusal('invalidRequest');
  });
  const password = checkedPassword(newPassword);

  const member = await memberOf(server, businessId, crewMemberId);
  const { error } = await server.auth.admin.updateUserById(member.user_id, { password });
  // The member had deleted their account, and is back.
  if (error?.code === 'user_not_found') await addLogin(server, member.user_id, member.display_name, password);
  else throwPasswordError(error);
  // Otherwise notices would go on showing clients' names on the lost phone. Signing in registers a phone again.
  await server.from('profiles').update({ push_token: null }).eq('id', member.user_id).throwOnError();
  return Response.json({ success: true });
};

async function memberOf(server: Server, businessId: string, membershipId: string) {
  const { data: member } = await server
    .from('business_members')
    .select('user_id, display_name')
    .match({ id: membershipId, business_id: businessId })
    .maybeSingle()
    .throwOnError();
  if (
    !member ||
    member.user_id === businessId ||
    (await worksElsewhere(server, member.user_id, businessId))
  ) {
    throw refusal('notTheirMember');
  }
  return member;
}
