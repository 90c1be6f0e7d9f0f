import type { Handler } from '../_shared/answer.ts';
import { collectInvoices } from '../_shared/billing/collect.ts';
import { serverClient } from '../_shared/clients.ts';
import { requireOwnServer } from '../_shared/scheduled.ts';

/** Called when a batch was taken, and each minute while some of it is left. */
export const handler: Handler = async (request, env) => {
  await requireOwnServer(request, env);
  await collectInvoices({ server: serverClient(env), env });
  return Response.json({ success: true });
};
