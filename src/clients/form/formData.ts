import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { fetchBusiness } from '@/core/business';
import { dataOf } from '@/core/net';
import { readKeptProfile } from '@/core/offline/keptProfile';
import { businessHasHowToPay, usualPaymentChoices, type UsualPaymentMethod } from '../usualPayment';

const KeptFees = z.object({ default_pass_fees: z.boolean() });

/** Whether new clients pay the card fee, as last stored on the phone. Null if nothing is stored. */
export async function readKeptFeeDefault(businessId: string): Promise<boolean | null> {
  return (await readKeptProfile(businessId, KeptFees))?.default_pass_fees ?? null;
}

/** The region's database may not have the column yet. */
export const checkDeliveryColumn = (): Promise<boolean> =>
  dataOf(getClient().from('clients').select('invoice_delivery').limit(1), 8000).then(
    () => true,
    () => false,
  );

export async function fetchPaymentChoices(businessId: string): Promise<UsualPaymentMethod[]> {
  try {
    const profile = await fetchBusiness(businessId);
    return businessHasHowToPay(profile) ? usualPaymentChoices(profile) : [];
  } catch (failure) {
    console.warn('Reading how clients pay failed:', failure);
    return [];
  }
}
