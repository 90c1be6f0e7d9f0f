import { Webhook } from 'standardwebhooks';
import { z } from 'zod';
import { type Env, type Handler, Refusal, textOf } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';

const MailEvent = z.object({
  type: z.enum([
    'email.sent',
    'email.delivered',
    'email.bounced',
    'email.complained',
    'email.suppressed',
    'email.failed',
  ]),
  data: z.object({
    email_id: z.string(),
    to: z.array(z.string()),
    tags: z.object({ mail_id: z.guid() }).optional().catch(undefined),
  }),
});

/**
 * Takes the mail service's reports. One that isn't answered with success is sent again. They come twice and
 * out of order, which `record_client_mail` bears, and for mails of other regions, which it doesn't find.
 */
export const handler: Handler = async (request, env) => {
  const event = MailEvent.safeParse(await signedEvent(request, env)).data;
  if (event) {
    const record = serverClient(env).rpc('record_client_mail', {
      p_mail_id: event.data.tags?.mail_id ?? null,
      p_message_id: event.data.email_id,
      p_status: event.type.replace('email.', ''),
      p_recipients: event.data.to,
    });
    await record.throwOnError();
  }
  return Response.json({ success: true });
};

async function signedEvent(request: Request, env: Env): Promise<unknown> {
  const secret = env('MAIL_WEBHOOK_SECRET');
  if (!secret) throw new Refusal('server_misconfigured');
  const body = await textOf(request);
  // The service signs by the standard, but gives the headers another prefix.
  const headers = ['id', 'timestamp', 'signature'].map((name) => [
    `webhook-${name}`,
    request.headers.get(`svix-${name}`) ?? '',
  ]);
  try {
    return new Webhook(secret).verify(body, Object.fromEntries(headers));
  } catch {
    throw new Refusal('invalid_signature');
  }
}
