import { useState } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { useScreenLoad } from '@/app/useScreenLoad';
import { getBusinessToday } from '@/core/businessDay';
import { getCachedBusinessId, setCachedHasOperators } from '@/core/identity';
import { hasFieldCrew } from '@/core/teamDirectory';
import { type BusinessMember, countUnassigned, fetchLoginEmail, fetchMembers } from './teamData';

export type Team = ReturnType<typeof useTeam>;

const NOBODY: BusinessMember[] = [];

export function useTeam() {
  const businessId = getCachedBusinessId();
  const [ownerEmail, setOwnerEmail] = useState('');
  const [unassignedCount, setUnassignedCount] = useState(0);

  const learnRest = useStableCallback((business: string) => {
    countUnassigned(business, getBusinessToday()).then(setUnassignedCount, (error) =>
      console.error('[TeamMgmt] Failed to fetch unassigned count:', error),
    );
    if (ownerEmail) return;
    // Without the address, the login details show a hint.
    fetchLoginEmail(business).then(setOwnerEmail, () => {});
  });
  const { data, failure, reload } = useScreenLoad(async () => {
    if (!businessId) return NOBODY;
    learnRest(businessId); // the list doesn't wait for it
    const members = await fetchMembers(businessId);
    setCachedHasOperators(hasFieldCrew(members));
    return members;
  }, [businessId, learnRest]);

  return {
    businessId,
    members: data ?? NOBODY,
    isLoaded: data !== undefined,
    failure,
    reload,
    ownerEmail,
    unassignedCount,
    setUnassignedCount,
  };
}
