import { useLoad } from '@/app/ui/useLoad';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { loadTeamDirectory, type TeamMember } from '@/core/teamDirectory';

const NOBODY: TeamMember[] = [];

/** The active members without the owner; nobody until they have been read. */
export function useCrewCandidates(): readonly TeamMember[] {
  const businessId = getCachedBusinessId();
  const { data = NOBODY } = useLoad(async () => {
    const team = businessId ? await loadTeamDirectory(businessId, { activeOnly: true }) : NOBODY;
    return team.filter(({ user_id }) => user_id !== getCachedUserId());
  }, [businessId]);
  return data;
}
