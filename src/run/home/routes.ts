import type { TeamMember } from '@/crew/teamDirectory';

/** Whether anybody but the owner and the office works for the business now. */
export const hasFieldCrew = (team: Pick<TeamMember, 'role' | 'is_active'>[]): boolean =>
  team.some(({ role, is_active }) => role === 'operator' && is_active !== false);

export const headerHomeRoute = (isCrew: boolean) => (isCrew ? 'OperatorHome' : 'Home');
