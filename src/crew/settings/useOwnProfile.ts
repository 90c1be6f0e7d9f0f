import { useEffect, useState } from 'react';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { humanizeDbError } from '@/core/dbErrors';
import { toastError } from '@/core/dialogs';
import { t } from '@/i18n/messages';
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
      toastError(humanizeDbError(failure, t('settings.couldNotLoadProfile')));
    }
  });
  useEffect(() => void load(), [load]);
  useRefetchOnAppWake(load);
  return profile;
}

const NOBODY: OwnProfile = { name: '', email: '' };
