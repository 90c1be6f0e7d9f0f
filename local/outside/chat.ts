import { z } from 'zod';
import type { RegionSetup, Service } from '../region.ts';

const Message = z.object({ text: z.string().min(1) });

/** Takes messages to our own team, and puts them into the region's outbox. */
export function chatService({ outbox }: RegionSetup): Service {
  return async (request) => {
    if (request.method !== 'POST' || new URL(request.url).pathname !== '/chat/messages') {
      return Response.json({ message: 'Not found' }, { status: 404 });
    }
    const { data, error } = Message.safeParse(await request.json().catch(() => null));
    if (error) return Response.json({ message: z.prettifyError(error) }, { status: 400 });
    const { id } = outbox.send({ kind: 'chat', to: 'our team', body: data.text });
    return Response.json({ id }, { status: 201 });
  };
}
