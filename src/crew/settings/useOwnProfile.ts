import { useEffect, useState } from 'react';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { getCachedDisplayName } from '@/core/identity';
import { useRefetchOnAppWake } from '@/app/appWake';
import { fetchOwnProfile, type OwnProfile } from './memberData';

/** Until the profile is read, returns the name that the phone knows. A failed load changes nothing. */
export function useOwnProfile(): OwnProfile {
  const [profile, setProfile] = useState<OwnProfile>({ name: getCachedDisplayName() ?? '', email: '' });
  const load = useOneAtATime(async () => {
    try {
      const read = await fetchOwnProfile();
      if (read) setProfile(read);
    } catch (failure) {
      console.warn('The own profile could not be read', failure);
    }
  });
  useEffect(() => void load(), [load]);
  useRefetchOnAppWake(load);
  return profile;
}
