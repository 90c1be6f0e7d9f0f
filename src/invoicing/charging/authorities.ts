import { getClient } from '@/core/backend/state';
import { readAllPages } from '@/core/readAllPages';
import { CONTRACTS_FOR_PRICE } from '../../../supabase/functions/_shared/contracts/agreedPrice';

/** The saved cards and bank accounts whose AutoPay is active. */
export const fetchActiveAuthorities = (businessId: string) =>
  getClient()
    .from('payment_authorities')
    .select('client_id, brand, max_amount_cents')
    .eq('merchant_id', businessId)
    .eq('autopay_state', 'on');

/** The payment methods whose AutoPay is active, with the client's taxes, fees and contracts. */
export const fetchAuthoritiesWithClients = (businessId: string) =>
  readAllPages(() =>
    fetchActiveAuthorities(businessId)
      .select(
        `client_id, brand, max_amount_cents,
        client:clients(gst_free, custom_tax_rate, pass_fees, ${CONTRACTS_FOR_PRICE})`,
      )
      .order('id'),
  );

export async function fetchAutopayClientIds(businessId: string): Promise<Set<string>> {
  const authorities = await readAllPages(() => fetchActiveAuthorities(businessId).order('id'));
  return new Set(authorities.map(({ client_id }) => client_id));
}
