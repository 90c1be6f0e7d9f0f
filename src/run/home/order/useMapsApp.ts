import { useCallback } from 'react';
import { getDefaultMapApp, type MapChoice, openChosenMap, openMap } from '@/app/ui/mapLauncher';
import { t } from '@/i18n/messages';
import { realAddress } from '@/core/placeholders';
import type { HomeScope } from '../scope';
import type { HomeJob } from '../types';

/** Opens a job's address in the member's maps app, or asks which app to use. */
export function useMapsApp({ modals: { mapJob, setMapJob }, toasts: { showToast } }: HomeScope) {
  const openCardMap = useCallback(
    async (job: HomeJob): Promise<void> => {
      const type = await getDefaultMapApp();
      const address = realAddress(job.address);
      if (!type) setMapJob(job);
      else if (address) await openMap({ address, type });
      else showToast(t('home.noAddressOnFile'));
    },
    [setMapJob, showToast],
  );

  async function handleOpenMap(type: MapChoice): Promise<void> {
    const address = realAddress(mapJob?.address);
    setMapJob(null);
    if (!address) return showToast(t('home.noAddressOnFile'));
    await openChosenMap({ address, type, onCopy: () => showToast(t('client.addressCopiedToClipboard')) });
  }

  return { openCardMap, handleOpenMap };
}
