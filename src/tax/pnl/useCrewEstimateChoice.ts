import { useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { getCachedBusinessId, getCachedUserId } from '@/core/identity';
import { readSetAsideLocal, writeSetAsideLocal } from '../setAsideStore';

/** Whether the member counts the crew's estimated pay as a cost. True by default, and remembered on this phone. */
export function useCrewEstimateChoice() {
  const [businessId, userId] = [getCachedBusinessId(), getCachedUserId()];
  const { data: stored } = useLoad(
    async () => (businessId && userId ? readSetAsideLocal(businessId, userId) : null),
    [businessId, userId],
  );
  const [chosen, setChosen] = useState<boolean>();

  function choose(includeCrewEstimate: boolean): void {
    setChosen(includeCrewEstimate);
    if (businessId && userId) void writeSetAsideLocal(businessId, userId, { includeCrewEstimate });
  }
  return [chosen ?? stored?.includeCrewEstimate ?? true, choose] as const;
}
