import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import { businessHasHowToPay, usualPaymentChoices, type UsualPaymentMethod } from '../details/usualPayment';

export const fetchFormSettings = (businessId: string) =>
  dataOf(
    getClient()
      .from('profiles')
      .select('country, home_lat, home_lng, default_pass_fees, is_gst_registered')
      .eq('id', businessId)
      .single(),
    3000,
  );

/** A region's backend may be older than the app. */
export const hasDeliveryColumn = (): Promise<boolean> =>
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
