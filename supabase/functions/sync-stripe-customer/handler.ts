import type { SupabaseClient } from '@supabase/supabase-js';
import { z } from 'zod';
import { bodyOf, type Env, type Handler, Refusal } from '../_shared/answer.ts';
import { serverClient, signedInCaller } from '../_shared/clients.ts';

const Body = z.object({ clientId: z.guid() });

/** Tells the card processor a client's present name, e-mail and phone, if it has a record of that client. */
export const handler: Handler = async (request, env) => {
  const server = serverClient(env);
  const callerId = await signedInCaller(request, server);
  const { clientId } = await bodyOf(request, Body);
  const { data: client } = await server
    .from('clients')
    .select('name, email, invoice_email, phone, stripe_customer_id')
    .eq('id', clientId)
    .in('user_id', await businessesWithStaff(server, callerId))
    .maybeSingle()
    .throwOnError();
  if (!client) throw new Refusal('client_not_found');

  if (client.stripe_customer_id && env('CARDS_URL')) {
    await updateCustomer(env, client.stripe_customer_id, {
      name: client.name,
      email: client.invoice_email || client.email || '',
      phone: client.phone ?? '',
    });
  }
  return Response.json({ success: true });
};

/** Where the user is the owner or works in the office. */
async function businessesWithStaff(server: SupabaseClient, user_id: string): Promise<string[]> {
  const { data } = await server
    .from('business_members')
    .select('business_id')
    .match({ user_id, is_active: true })
    .neq('role', 'operator')
    .throwOnError();
  return data.map(({ business_id }) => business_id);
}

/** An empty text clears a field. */
async function updateCustomer(env: Env, customerId: string, fields: Record<string, string>): Promise<void> {
  const response = await fetch(`${env('CARDS_URL')}/v1/customers/${encodeURIComponent(customerId)}`, {
    method: 'POST',
    headers: { authorization: `Bearer ${env('CARDS_KEY')}` },
    body: new URLSearchParams(fields),
    signal: AbortSignal.timeout(10_000),
  });
  if (!response.ok) throw new Error(`The card processor answered ${response.status}`);
}
