/*
 * Loads what the first-run setup needs: the signed-in business's profile with its client count,
 * and the state of its clients' reminders. The setup loader reads the business id from the cache
 * and throws without one, while the reminder functions take the id from their caller.
 */
import { getClient } from '@/core/backend/state';
import { fetchBusiness } from '@/core/business';
import type { Row } from '@/core/database';
import { getCachedBusinessId } from '@/core/identity';
import { dataAndCountOf, dataOf } from '@/core/net';
import { getInvoicingCapability } from '../../../supabase/functions/_shared/invoices/capability';
import { effectiveReminderDays } from '../../../supabase/functions/_shared/invoices/reminderDays';

export async function fetchSetup() {
  const businessId = getCachedBusinessId();
  if (!businessId) throw new Error('not_signed_in');
  const clients = getClient().from('clients').select('id', { count: 'exact', head: true });
  // Both requests run side by side, and if either fails the whole call rejects.
  const [profile, { count }] = await Promise.all([
    fetchBusiness(businessId, 10_000),
    dataAndCountOf(clients.eq('user_id', businessId).eq('archived', false)),
  ]);
  return { profile, clientCount: count };
}

/** The days after which clients are reminded, or why there are none to show. */
export type Reminders = 'loading' | 'failed' | 'off' | 'blocked' | number[];

const ADDRESSES = ['email', 'invoice_email'] satisfies (keyof Row<'clients'>)[];
/**
 * Comes out as `email.like.*@*,invoice_email.like.*@*`: the comma means "or", and `*` stands for
 * any text.
 */
export const HAS_EMAIL = ADDRESSES.map((column) => `${column}.like.*@*`).join();

export async function checkCanRemindAnybody(businessId: string | null): Promise<boolean> {
  const reached = getClient()
    .from('clients')
    .select('id')
    .match({ user_id: businessId ?? '', archived: false, reminders_enabled: true })
    .or(HAS_EMAIL);
  return (await dataOf(reached.limit(1))).length > 0;
}

export async function fetchReminders(businessId: string | null): Promise<Reminders> {
  if (!businessId) return 'failed';
  const profile = await fetchBusiness(businessId);
  if (profile.reminder_enabled !== true) return 'off';
  // Checked after the switch, so a business with reminders turned off gets 'off' even when it
  // couldn't invoice either.
  return getInvoicingCapability(profile).capable ? effectiveReminderDays(profile) : 'blocked';
}
