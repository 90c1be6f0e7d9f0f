import { useEffect, useState } from 'react';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { useRefetchOnAppWake } from '@/run/home/appWake';
import { fetchOwnProfile, type OwnProfile } from './memberData';

/** Undefined until it has been read once. A load that fails leaves what was known. */
export function useOwnProfile(): OwnProfile | undefined {
  const [profile, setProfile] = useState<OwnProfile>();
  const load = useOneAtATime(async () => {
    try {
      const read = await fetchOwnProfile();
      setProfile((known) => read ?? known ?? NOBODY);
    } catch (failure) {
      console.warn('The own profile could not be read', failure); // the phone knows the name
    }
  });
  useEffect(() => void load(), [load]);
  useRefetchOnAppWake(load);
  return profile;
}

const NOBODY: OwnProfile = { name: '', email: '' };
