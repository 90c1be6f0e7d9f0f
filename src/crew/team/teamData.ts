import { getClient } from '@/core/backend/state';
import { fetchBusiness } from '@/core/business';
import type { Row, Update } from '@/core/database';
import { dataOf, isOfflineFailure, withSecondTry } from '@/core/net';
import type { CachedJob } from '@/core/offline/caches';
import { fetchSignedInUser } from '@/core/session';
import { isRelayAddress } from '../../../supabase/functions/_shared/emailAddress';
import { changeJobsOnline, NotSentError, writeJobsOnline } from '@/jobs/writes/writeOnline';

/** Other members' rows can only be read with the right to see pay. Everybody can read `teamDirectory`. */
export type BusinessMember = Row<'business_members'>;

const ASSIGN_MS = 10_000;

/** The owner, then the office, then the crew, each by name. */
export const fetchMembers = (businessId: string): Promise<BusinessMember[]> =>
  dataOf(
    getClient()
      .from('business_members')
      .select('*')
      .eq('business_id', businessId)
      .order('role')
      .order('display_name'),
  );

/** Members sign in with the owner's e-mail address. If that is an Apple relay, the profile's address is used. */
export async function fetchLoginEmail(businessId: string): Promise<string> {
  const { email = '' } = await fetchSignedInUser();
  if (!isRelayAddress(email)) return email;
  return (await fetchBusiness(businessId)).email || email;
}

// Row security can answer a refused update with success and no rows, so we ask for the row back.
export const updateMember = (id: string, change: Update<'business_members'>) =>
  withSecondTry(() =>
    dataOf(getClient().from('business_members').update(change).eq('id', id).select('id').single()),
  );

/** For a member who was just added, of whom only the user id is known. */
export const setFirstRate = (businessId: string, userId: string, hourly_rate: number) =>
  getClient()
    .from('business_members')
    .update({ hourly_rate })
    .eq('user_id', userId)
    .eq('business_id', businessId);

/** How many open visits from today on are assigned to nobody. Returns 0 if the read fails. */
export async function countUnassigned(businessId: string, today: string): Promise<number> {
  const visits = getClient()
    .from('jobs')
    .select('*', { count: 'exact', head: true })
    .match({ user_id: businessId, status: 'pending', archived: false })
    .gte('scheduled_date', today)
    .is('assigned_to', null);
  return (await visits).count ?? 0;
}

const isPending = ({ status }: CachedJob) => status === 'pending';

/**
 * Assigns to this member the visits that `countUnassigned` counts. Returns how many were assigned. `expected` is the
 * number that the owner was shown.
 */
export async function assignUnassigned(
  businessId: string,
  userId: string,
  expected: number,
): Promise<number> {
  const member = { p_business_id: businessId, p_member_id: userId };
  async function assign(): Promise<number> {
    const given = await changeJobsOnline(
      (job) => isPending(job) && !job.assigned_to,
      () => dataOf(getClient().rpc('assign_unassigned_jobs', member), ASSIGN_MS),
    );
    return given.length;
  }
  try {
    return await assign();
  } catch (failure) {
    if (!isOfflineFailure(failure) || failure instanceof NotSentError) throw failure;
    // The first try may have assigned the visits, with only its answer lost. Then the second finds none to assign.
    return (await assign()) || expected;
  }
}

/** The backend then removes the member from their open visits of today and later. */
export const deactivateMember = ({ id, user_id }: BusinessMember) =>
  writeJobsOnline(
    (job) => isPending(job) && [job.assigned_to, job.helper_id].includes(user_id),
    () => updateMember(id, { is_active: false }),
  );
