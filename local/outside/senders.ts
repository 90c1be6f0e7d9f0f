/*
 * Builds two services that check a posted JSON message against their own schema and put it into
 * the region's outbox.
 */
import { z } from 'zod';
import type { RegionSetup, Service } from '../region.ts';
import type { OutboxMessage } from './outbox.ts';

const text = z.string().min(1);
const Sms = z.object({ to: z.e164(), text });
/**
 * The request can't set `to`: zod drops keys that the schema doesn't name, so the spread brings
 * only `text`.
 */
const Chat = z.object({ text }).transform((message) => ({ to: 'our team', ...message }));

export const smsService = sender('sms', '/sms/messages', Sms);
export const chatService = sender('chat', '/chat/messages', Chat);

/** Takes messages as JSON and puts them into the region's outbox. The answer names the message's id. */
function sender(
  kind: OutboxMessage['kind'],
  path: string,
  Message: z.ZodType<{ to: string; subject?: string; text: string }>,
) {
  return ({ outbox }: RegionSetup): Service =>
    async (request) => {
      if (request.method !== 'POST' || new URL(request.url).pathname !== path) {
        return Response.json({ message: 'Not found' }, { status: 404 });
      }
      // A body that isn't JSON becomes null, which fails the schema and gets a 400 instead of an
      // exception.
      const message = Message.safeParse(await request.json().catch(() => null));
      if (!message.success)
        return Response.json({ message: z.prettifyError(message.error) }, { status: 400 });
      const { text: body, ...head } = message.data;
      const { id } = outbox.send({ kind, ...head, body });
      return Response.json({ id }, { status: 201 });
    };
}
