import { type Handler, Refusal } from './answer.ts';
import { serverClient } from './clients.ts';
import { staffBusinesses } from './staff.ts';

/** Answers `/status` of a mailbox sender. No mailbox can be connected yet, so our mail service sends all e-mails. */
export const mailboxStatus: Handler = async (request, env) => {
  if (!new URL(request.url).pathname.endsWith('/status')) throw new Refusal('not_found');
  if (!(await staffBusinesses(request, serverClient(env))).length) throw new Refusal('staff_required');
  return Response.json({ success: true, available: false, connected: false });
};
