import { z } from 'zod';
import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { readKeptProfile } from '@/core/offline/keptProfile';
import { businessHasHowToPay, usualPaymentChoices, type UsualPaymentMethod } from '../usualPayment';

export const fetchFormSettings = (businessId: string) =>
  dataOf(
    getClient()
      .from('profiles')
      .select('country, home_lat, home_lng, default_pass_fees, is_gst_registered')
      .eq('id', businessId)
      .single(),
    3000,
  );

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
    const profile = await dataOf(
      getClient().from('profiles').select('*').eq('id', businessId).single(),
      8000,
    );
    return businessHasHowToPay(profile) ? usualPaymentChoices(profile) : [];
  } catch (failure) {
    console.warn('Reading how clients pay failed:', failure);
    return [];
  }
}
