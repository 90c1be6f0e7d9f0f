import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';
import type { UsualPaymentMethod } from '../usualPayment';

/** Fails also when no row was changed. */
export const saveUsualPayment = (businessId: string, clientId: string, method: UsualPaymentMethod | null) =>
  dataOf(
    getClient()
      .from('clients')
      .update({ usual_payment_method: method })
      .match({ id: clientId, user_id: businessId })
      .select('id')
      .single(),
    8000,
  );
