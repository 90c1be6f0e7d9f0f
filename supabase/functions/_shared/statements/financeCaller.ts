import type { Business } from '../documents/records.ts';
import { type Env, Refusal } from '../answer.ts';
import type { OwnerIdentity } from '../bank/types.ts';
import type { PaymentContext } from '../cards/processor.ts';
import { serverClient, signedInCaller } from '../clients.ts';
import { shownMembership } from '../staff.ts';

/** A member who may match statements: the owner, or office staff who see the business's finances. */
export interface FinanceCaller extends PaymentContext {
  memberId: string;
  business: Business;
  /** Which banks' words to expect: "AU" for all countries but the United States. */
  region: 'AU' | 'US';
  owner: OwnerIdentity;
}

export async function financeCallerOf(request: Request, env: Env): Promise<FinanceCaller> {
  const server = serverClient(env);
  const memberId = await signedInCaller(request, server);
  const member = await shownMembership(server, memberId);
  const seesFinances =
    member?.role === 'admin' || (member?.role === 'office' && member.can_see_finances !== false);
  if (!member || !seesFinances) throw new Refusal('reconcile_owner_required');
  const read = server.from('profiles').select().eq('id', member.business_id).single();
  const business = (await read.throwOnError()).data;
  return {
    server,
    env,
    memberId,
    business,
    region: business.country === 'US' ? 'US' : 'AU',
    owner: { fullName: business.full_name, businessName: business.business_name },
  };
}
