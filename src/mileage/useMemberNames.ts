import { useEffect, useRef, useState } from 'react';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { loadTeamDirectory } from '@/core/teamDirectory';
import { canManageMileage } from '@/utils/mileage/member';
import type { MileageContext, MileageTrip } from '@/utils/mileage/records';

type Trips = readonly MileageTrip[] | undefined;

/** Members' names by their user ids. For managers, they load as soon as a list holds a drive that isn't the owner's. */
export function useMemberNames(ctx: MileageContext, week: Trips, toCheck: Trips, found: Trips) {
  const [names, setNames] = useState<ReadonlyMap<string, string>>(new Map());
  const isAsked = useRef(false);

  const ask = useStableCallback(async () => {
    if (isAsked.current || !canManageMileage(ctx)) return;
    const { businessId } = ctx;
    const lists = [week, toCheck, found];
    if (!lists.some((trips) => trips?.some(({ driver_id }) => driver_id !== businessId))) return;
    isAsked.current = true;
    try {
      const team = await loadTeamDirectory(businessId);
      setNames(new Map(team.map(({ user_id, display_name }) => [user_id, display_name ?? ''])));
    } catch {
      // The cards show the names stored in the trips instead. The team is loaded again with the next list of trips.
      isAsked.current = false;
    }
  });
  useEffect(() => void ask(), [ask, week, toCheck, found]);
  return names;
}
