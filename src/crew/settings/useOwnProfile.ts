import { useRefetchOnAppWake } from '@/app/appWake';
import { useLoad } from '@/app/ui/useLoad';
import { getCachedDisplayName } from '@/core/identity';
import { fetchOwnProfile, type OwnProfile } from './memberData';

/** Until the profile is read, returns the name that the phone knows. A failed load changes nothing. */
export function useOwnProfile(): OwnProfile {
  const { data, reload } = useLoad(fetchOwnProfile, []);
  useRefetchOnAppWake(reload);
  return data ?? { name: getCachedDisplayName() ?? '', email: '' };
}
