import { Buffer } from 'node:buffer';
import { z } from 'zod';
import { type Handler, Refusal, textOf } from '../_shared/answer.ts';
import { importReported } from '../_shared/bank/importDue.ts';
import { serverClient } from '../_shared/clients.ts';
import { unlessSeen } from '../_shared/outsideEvents.ts';

const Report = z.object({
  message_id: z.string(),
  data: z.object({ end_user_id: z.string().nullish() }).nullish(),
});

/** Receives the webhooks of the Australian bank data provider. They bring no bank lines, but start an import. */
export const handler: Handler = async (request, env) => {
  const secret = env('BANKS_WEBHOOK_SECRET');
  if (!secret) throw new Refusal('server_misconfigured');
  const body = await textOf(request);
  const signature = Buffer.from(request.headers.get('x-fiskil-signature') ?? '', 'base64');
  const algorithm = { name: 'HMAC', hash: 'SHA-256' };
  const key = await crypto.subtle.importKey('raw', Buffer.from(secret, 'base64'), algorithm, false, [
    'verify',
  ]);
  if (!(await crypto.subtle.verify(algorithm, key, signature, new TextEncoder().encode(body))))
    throw new Refusal('invalid_signature');

  const { message_id, data } = Report.parse(JSON.parse(body));
  const holder_ref = data?.end_user_id;
  // Some reports name no account holder. After an error the provider would repeat them for days.
  if (!holder_ref) return Response.json({ success: true });
  const server = serverClient(env);
  await unlessSeen(server, { provider: 'banks', event_ref: message_id }, () =>
    importReported({ server, env }, { holder_ref }),
  );
  return Response.json({ success: true });
};
