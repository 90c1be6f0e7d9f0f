import { getClient } from '@/core/backend/state';
import { dataOf } from '@/core/net';

/** Row security only shows owners the invitations of their own business. */
export const fetchInvitations = () =>
  dataOf(
    getClient()
      .from('accountant_links')
      .select('id, accountant_email, accountant_name, invited_at')
      .is('revoked_at', null),
  );

export type Invitation = Awaited<ReturnType<typeof fetchInvitations>>[number];

/** Throws a duplicate key error if the accountant is invited already. */
export async function inviteAccountant(businessId: string, email: string, name: string): Promise<void> {
  const invitation = {
    user_id: businessId,
    accountant_email: email.trim().toLowerCase(),
    accountant_name: name.trim() || null,
  };
  await dataOf(getClient().from('accountant_links').insert(invitation));
}

export async function revokeInvitation(id: string): Promise<void> {
  const revoked_at = new Date().toISOString();
  await dataOf(getClient().from('accountant_links').update({ revoked_at }).eq('id', id));
}
