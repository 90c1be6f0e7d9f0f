import { getClient } from '@/core/backend/state';
import { getCachedBusinessId } from '@/core/identity';
import { dataOf } from '@/core/net';
import type { ContractParty } from '../../../../supabase/functions/_shared/contracts/terms';

const READ_MS = 8000;

export async function fetchBusinessDetails(): Promise<ContractParty> {
  const profile = await dataOf(
    getClient()
      .from('profiles')
      .select('business_name, email, phone, home_address')
      .eq('id', getCachedBusinessId() ?? '')
      .single(),
    READ_MS,
  );
  const { business_name, email, phone, home_address } = profile;
  return { name: business_name?.trim() ?? '', email, phone, address: home_address };
}
