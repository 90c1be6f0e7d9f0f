import { getClient } from '@/core/backend/state';
import { fetchBusiness } from '@/core/business';
import { dataOf } from '@/core/net';

/** The business's key for mailed receipts, and who may mail them besides its members. */
export async function fetchForwarding(businessId: string) {
  const { routing_key: routingKey, expense_sender_emails: senders } = await fetchBusiness(businessId);
  return {
    routingKey,
    senders: Array.isArray(senders) ? senders.filter((sender) => typeof sender === 'string') : [],
  };
}

/** Replaces the whole list. Only the owner can change the row: for others, `single` throws. */
export async function saveSenders(businessId: string, senders: string[]): Promise<void> {
  await dataOf(
    getClient()
      .from('profiles')
      .update({ expense_sender_emails: senders })
      .eq('id', businessId)
      .select('id')
      .single(),
  );
}
