import type { Handler } from '../_shared/answer.ts';
import { serverClient, signedInCaller } from '../_shared/clients.ts';
import { PLACEMENT_WEIGHTS } from '../_shared/placementWeights.ts';

export const handler: Handler = async (request, env) => {
  await signedInCaller(request, serverClient(env));
  return Response.json({ success: true, w: PLACEMENT_WEIGHTS });
};
