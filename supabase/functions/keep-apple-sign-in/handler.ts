/*
 * Identifies the caller, checks the token's length and upserts the sealed token under the caller's
 * id.
 */
import { z } from 'zod';
import { bodyOf, type Handler, Refusal } from '../_shared/answer.ts';
import { canEndAppleSignIns, sealedSignIn } from '../_shared/appleSignIn.ts';
import { serverClient, signedInCaller } from '../_shared/clients.ts';

const Body = z.object({ token: z.string().min(1).max(2000) });

/** Stores the caller's sign-in token from Apple. `clean-up-business` revokes it once the account is deleted. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const userId = await signedInCaller(request, server);
  const { token } = await bodyOf(request, Body);
  // This comes before the write, so nothing is stored when the settings don't allow ending
  // sign-ins later. The caller gets `not_configured`.
  if (!canEndAppleSignIns(env)) throw new Refusal('not_configured');
  await server
    .from('apple_sign_ins')
    .upsert(await sealedSignIn(env, userId, token))
    .throwOnError();
  return Response.json({ success: true });
};
