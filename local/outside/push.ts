import { z } from 'zod';
import type { RegionSetup, Service } from '../region.ts';

const MOST_BYTES = 4096;

const Message = z.object({
  to: z.string(),
  title: z.string().optional(),
  body: z.string().default(''),
  data: z.record(z.string(), z.json()).optional(),
  categoryId: z.string().optional(),
});

/**
 * Expo's push service. It answers a message that it can read with status 200 and a ticket, which may tell of
 * an error. "ExponentPushToken[removed]" is a phone from which the app was removed.
 */
export const pushService =
  ({ outbox }: RegionSetup): Service =>
  async (request) => {
    if (request.method !== 'POST' || new URL(request.url).pathname !== '/push/--/api/v2/push/send') {
      return Response.json({ errors: [{ code: 'NOT_FOUND', message: 'Not found' }] }, { status: 404 });
    }
    const message = Message.safeParse(await request.json().catch(() => null));
    if (!message.success) {
      const errors = [{ code: 'VALIDATION_ERROR', message: z.prettifyError(message.error) }];
      return Response.json({ errors }, { status: 400 });
    }
    const { to, title, body, data, categoryId } = message.data;
    if (!/^Expo(nent)?PushToken\[(?!removed]).+]$/.test(to)) {
      return errorTicket('DeviceNotRegistered', `"${to}" is not a registered push notification recipient`);
    }
    if (Buffer.byteLength(JSON.stringify(message.data)) > MOST_BYTES) {
      return errorTicket('MessageTooBig', 'The message is too big');
    }
    const { id } = outbox.send({ kind: 'push', to, subject: title, body, data, category: categoryId });
    return Response.json({ data: { status: 'ok', id } });
  };

const errorTicket = (error: string, message: string) =>
  Response.json({ data: { status: 'error', message, details: { error } } });
