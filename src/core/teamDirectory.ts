import { getClient } from './backend/state';
import type { Database } from './database';
import { isMissingFunctionError } from './dbErrors';
import { dataOf } from './net';
import { canSeePay } from './permissions';
import { rateOn } from '../../supabase/functions/_shared/hours/sections';

export type TeamMember = Pick<
  Database['public']['Tables']['business_members']['Row'],
  'id' | 'user_id' | 'display_name' | 'role' | 'team_label' | 'color' | 'is_active' | 'created_at'
>;

/**
 * Whether anybody but the owner and the office works for the business now. Without `is_active`, a member counts as
 * active.
 */
export const hasFieldCrew = (
  team: readonly (Pick<TeamMember, 'role'> & { is_active?: boolean | null })[],
): boolean => team.some(({ role, is_active }) => role === 'operator' && is_active !== false);

interface Options {
  activeOnly?: boolean;
  timeoutMs?: number;
}

/** Crew may read this too. */
export async function loadTeamDirectory(
  businessId: string,
  { activeOnly, timeoutMs }: Options = {},
): Promise<TeamMember[]> {
  const team = await fetchTeam(businessId, timeoutMs);
  return activeOnly ? team.filter((member) => member.is_active) : team;
}

type Paid = Pick<Database['public']['Tables']['business_members']['Row'], 'hourly_rate' | 'past_rates'>;

/** The rates of all members, also of deactivated ones. Empty for a viewer who may not see pay. */
async function fetchRates(businessId: string, timeoutMs?: number) {
  if (!canSeePay()) return [];
  const members = getClient().from('business_members').select('user_id, hourly_rate, past_rates');
  return dataOf(members.eq('business_id', businessId), timeoutMs);
}

/** Hourly rates by user id. */
export type PayRates = ReadonlyMap<string, number | null>;

export const loadTeamPayRates = async (businessId: string, day: string): Promise<PayRates> =>
  new Map((await fetchRates(businessId)).map((member) => [member.user_id, rateOn(day, member)]));

export type MemberWithRate = TeamMember & Paid;

/** All members, active or not. The rates are null for a viewer who may not see pay. */
export async function loadTeamWithRates(businessId: string, timeoutMs?: number): Promise<MemberWithRate[]> {
  const [team, rates] = await Promise.all([
    loadTeamDirectory(businessId, { timeoutMs }),
    fetchRates(businessId, timeoutMs),
  ]);
  const unpaid = { hourly_rate: null, past_rates: [] };
  return team.map((member) => ({
    ...member,
    ...(rates.find(({ user_id }) => user_id === member.user_id) ?? unpaid),
  }));
}

async function fetchTeam(businessId: string, timeoutMs?: number): Promise<TeamMember[]> {
  try {
    return await dataOf(
      getClient().rpc('get_team_directory').overrideTypes<TeamMember[], { merge: false }>(),
      timeoutMs,
    );
  } catch (failure) {
    if (!isMissingFunctionError(failure, 'get_team_directory')) throw failure;
    return dataOf(
      getClient()
        .from('business_members')
        .select('id, user_id, display_name, role, team_label, color, is_active, created_at')
        .eq('business_id', businessId),
      timeoutMs,
    );
  }
}
