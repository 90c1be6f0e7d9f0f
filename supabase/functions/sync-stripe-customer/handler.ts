import { z } from 'zod';
import { bodyOf, type Handler } from '../_shared/answer.ts';
import { hasProcessor, processorOf, refuseProcessorError } from '../_shared/cards/processor.ts';
import { serverClient } from '../_shared/clients.ts';
import { billingEmailOf } from '../_shared/documents/records.ts';
import { rowOf, staffBusinesses } from '../_shared/staff.ts';

const Body = z.object({ clientId: z.guid() });

/** Tells the card processor a client's present name, e-mail and phone, if it has a record of that client. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const businessIds = await staffBusinesses(request, server);
  const { clientId } = await bodyOf(request, Body);
  const client = await rowOf(server, 'clients', clientId, businessIds);

  if (client.stripe_customer_id && hasProcessor(env)) {
    // An empty text clears a field.
    const details = {
      name: client.name,
      email: billingEmailOf(client),
      phone: client.phone ?? '',
    };
    await processorOf({ server, env })
      .customers.update(client.stripe_customer_id, details)
      .catch(refuseProcessorError);
  }
  return Response.json({ success: true });
};
