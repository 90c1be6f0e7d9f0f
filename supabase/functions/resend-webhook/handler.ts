import { z } from 'zod';
import type { Handler } from '../_shared/answer.ts';
import { serverClient } from '../_shared/clients.ts';
import { signedMailEvent } from '../_shared/mail/events.ts';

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
 * Takes the mail service's reports, which are repeated until we answer with success. `record_client_mail` copes with
 * doubles and a wrong order, and ignores mails of other regions.
 */
export const handler: Handler = async (request, env) => {
  const event = MailEvent.safeParse(await signedMailEvent(request, env('MAIL_WEBHOOK_SECRET'))).data;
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
