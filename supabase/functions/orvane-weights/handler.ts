import type { Handler } from '../_shared/answer.ts';
import { serverClient, signedInCaller } from '../_shared/clients.ts';

// Change them here to tune which places and days the app suggests for a job. What each means stands with the
// app's own copy, in src/scheduling/weights.ts. The app takes a whole set or nothing.
const weights = {
  t: 1.4,
  p: 4,
  f: 12,
  u: 18,
  l: 100,
  d: 12,
  k: 12,
  s: 50,
  bt: 25,
  ob: 25,
  pd: 15,
  ov: 1500,
  ed: 25,
  gt: 1.2,
  gm: 3.5,
  gr: 6,
  gb: -60,
  go: 75,
};

export const handler: Handler = async (request, env) => {
  await signedInCaller(request, serverClient(env));
  return Response.json({ success: true, w: weights });
};
