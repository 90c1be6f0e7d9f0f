import { useScreenLoad } from '@/app/useScreenLoad';
import { getCachedDisplayName } from '@/core/identity';
import { fetchOwnProfile, type OwnProfile } from './memberData';

/** Until the profile is read, returns the name that the phone knows. A failed load changes nothing. */
export function useOwnProfile(): OwnProfile {
  const { data } = useScreenLoad(fetchOwnProfile, []);
  return data ?? { name: getCachedDisplayName() ?? '', email: '' };
}
