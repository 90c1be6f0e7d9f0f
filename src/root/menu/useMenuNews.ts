import { useEffect, useState } from 'react';
import { countUnbooked, getNotes } from '@/booking/notes/journal';
import { getCachedCountry, isOffice, isOperator } from '@/core/identity';
import { isNetReachable } from '@/core/net';
import { network } from '@/platform/network';
import { isMileageCountry, resolveMileageCountry } from '@/utils/mileage/country';
import { type MileageStatus, readMileageStatus } from '@/utils/mileage/status';
import { MILEAGE_ENABLED } from '@/app/menu/switches';

export interface MenuNews {
  isOffline: boolean;
  /** Offline notes that wait to be booked. */
  noteCount: number;
  mileageCountry: string | null;
  mileageStatus?: MileageStatus['kind'];
}

/** What the menu loads each time it opens. Until then it shows the last values. */
export function useMenuNews(isOpen: boolean): MenuNews {
  const [isOffline, setIsOffline] = useState(false);
  const [noteCount, setNoteCount] = useState(0);
  const [mileageCountry, setMileageCountry] = useState(getCachedCountry);
  const [mileageStatus, setMileageStatus] = useState<MileageStatus['kind']>();

  useEffect(() => {
    if (!isOpen) return;
    let isStillOpen = true;
    async function findMileage(): Promise<void> {
      const country = await resolveMileageCountry();
      if (!isStillOpen) return;
      setMileageCountry(country);
      if (!isMileageCountry(country) || isOffice()) return;
      const { kind } = await readMileageStatus();
      if (isStillOpen) setMileageStatus(kind);
    }

    void getNotes()
      .then(countUnbooked, () => 0)
      .then((count) => isStillOpen && setNoteCount(count));
    if (MILEAGE_ENABLED && !isOperator()) void findMileage();
    const stopFollowing = network.subscribe((state) => setIsOffline(!isNetReachable(state)));
    return () => {
      isStillOpen = false;
      stopFollowing();
    };
  }, [isOpen]);

  return { isOffline, noteCount, mileageCountry, mileageStatus };
}
