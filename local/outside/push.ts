import { z } from 'zod';
import type { RegionSetup, Service } from '../region.ts';

const MOST_BYTES = 4096;

const Message = z.object({
  to: z.string(),
  title: z.string().optional(),
  body: z.string().default(''),
  data: z.record(z.string(), z.json()).optional(),
  categoryId: z.string().optional(),
  /** Apple refuses a longer one. */
  collapseId: z.string().max(64).optional(),
  tag: z.string().optional(),
});
const Question = z.object({ ids: z.array(z.string()).max(1000) });

/**
 * Expo's push service. It answers any readable message with status 200 and a ticket, which may hold an error. The
 * receipt holds errors that only show while sending. Two tokens belong to phones that removed the app:
 * "ExponentPushToken[removed]" fails in the ticket, "ExponentPushToken[just removed]" in the receipt.
 */
export function pushService({ outbox }: RegionSetup): Service {
  const receipts = new Map<string, object>();

  function send(message: z.output<typeof Message>) {
    const { to, title, body, data, categoryId, collapseId, tag } = message;
    if (!/^Expo(nent)?PushToken\[(?!removed]).+]$/.test(to)) {
      return failure('DeviceNotRegistered', `"${to}" is not a registered push notification recipient`);
    }
    const problem = problemOf(message);
    const { id } = problem
      ? { id: crypto.randomUUID() }
      : outbox.send({
          kind: 'push',
          to,
          subject: title,
          body,
          data,
          category: categoryId,
          // iPhones replace the notification with the same `collapseId`, Android phones the one with the same `tag`.
          // `replaces` is set only if the message has the same value in both.
          replaces: collapseId === tag ? tag : undefined,
        });
    receipts.set(id, problem ?? { status: 'ok' });
    return { status: 'ok', id };
  }

  const answers: Record<string, (body: unknown) => object> = {
    '/push/--/api/v2/push/send': (body) => send(Message.parse(body)),
    '/push/--/api/v2/push/getReceipts': (body) =>
      Object.fromEntries(
        Question.parse(body).ids.flatMap((id) => (receipts.has(id) ? [[id, receipts.get(id)]] : [])),
      ),
  };
  return async (request) => {
    const answer = request.method === 'POST' && answers[new URL(request.url).pathname];
    if (!answer)
      return Response.json({ errors: [{ code: 'NOT_FOUND', message: 'Not found' }] }, { status: 404 });
    try {
      return Response.json({ data: answer(await request.json().catch(() => null)) });
    } catch (error) {
      if (!(error instanceof z.ZodError)) throw error;
      const errors = [{ code: 'VALIDATION_ERROR', message: z.prettifyError(error) }];
      return Response.json({ errors }, { status: 400 });
    }
  };
}

function problemOf(message: z.output<typeof Message>): object | null {
  if (message.to === 'ExponentPushToken[just removed]') {
    return failure('DeviceNotRegistered', 'The recipient device is not registered with FCM.');
  }
  return Buffer.byteLength(JSON.stringify(message)) > MOST_BYTES
    ? failure('MessageTooBig', 'The message is too big')
    : null;
}

const failure = (error: string, message: string) => ({ status: 'error', message, details: { error } });
