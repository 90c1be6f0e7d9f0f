import { getClient } from '@/core/backend/state';
import type { Database } from '@/core/database';
import { isMissingFunctionError } from '@/core/dbErrors';
import { dataOf } from '@/core/net';
import { canSeePay } from '@/core/permissions';

export type TeamMember = Pick<
  Database['public']['Tables']['business_members']['Row'],
  'id' | 'user_id' | 'display_name' | 'role' | 'team_label' | 'color' | 'is_active' | 'created_at'
>;

/** Whether anybody but the owner and the office works for the business now. A row without the flag is active. */
export const hasFieldCrew = (
  team: readonly (Pick<TeamMember, 'role'> & { is_active?: boolean | null })[],
): boolean => team.some(({ role, is_active }) => role === 'operator' && is_active !== false);

interface Options {
  activeOnly?: boolean;
  timeoutMs?: number;
}

/** The members of the business, whoever of them asks. */
export async function loadTeamDirectory(
  businessId: string,
  { activeOnly, timeoutMs }: Options = {},
): Promise<TeamMember[]> {
  const team = await readTeam(businessId, timeoutMs);
  return activeOnly ? team.filter((member) => member.is_active) : team;
}

/** Hourly rates by user id. */
export type PayRates = ReadonlyMap<string, number | null>;

/** Also of members who were switched off; none for a viewer who may not see pay. */
export async function loadTeamPayRates(businessId: string, timeoutMs?: number): Promise<PayRates> {
  if (!canSeePay()) return new Map();
  const members = await dataOf(
    getClient().from('business_members').select('user_id, hourly_rate').eq('business_id', businessId),
    timeoutMs,
  );
  return new Map(members.map(({ user_id, hourly_rate }) => [user_id, hourly_rate]));
}

export type MemberWithRate = TeamMember & { hourly_rate: number | null };

/** All members, active or not. The rates are null for a viewer who may not see pay. */
export async function loadTeamWithRates(businessId: string, timeoutMs?: number): Promise<MemberWithRate[]> {
  const [team, rates] = await Promise.all([
    loadTeamDirectory(businessId, { timeoutMs }),
    loadTeamPayRates(businessId, timeoutMs),
  ]);
  return team.map((member) => ({ ...member, hourly_rate: rates.get(member.user_id) ?? null }));
}

async function readTeam(businessId: string, timeoutMs?: number): Promise<TeamMember[]> {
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
