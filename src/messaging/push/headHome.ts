/*
 * Opens a maps app at the member's home address, and reads the copy of that address kept on the
 * phone. A blank address ends the attempt before any dialog. Otherwise a maps app kept as the
 * default opens at once, and the member is asked to choose only if there is none.
 */
import { z } from 'zod';
import { getDefaultMapApp, openChosenMap, openMap } from '@/app/ui/mapLauncher';
import { chooseDialog } from '@/core/dialogs';
import { readKeptProfile } from '@/core/offline/keptProfile';
import { t } from '@/i18n/messages';

const CHOICES = [
  { type: 'google', label: 'client.googleMaps' },
  { type: 'waze', label: 'client.waze' },
  { type: 'copy', label: 'client.copyAddress' },
] as const;

const KeptAddress = z.object({ home_address: z.string().nullable() });

/** Reads the phone's copy, so that the way home opens offline too. */
export async function readKeptHomeAddress(profileId: string | null): Promise<string | null> {
  return (await readKeptProfile(profileId, KeptAddress))?.home_address ?? null;
}

/** Returns false if there is no address. */
export async function openHomeInMaps(homeAddress: string | null): Promise<boolean> {
  const address = homeAddress?.trim();
  if (!address) return false;

  const usual = await getDefaultMapApp();
  if (usual) {
    await openMap({ address, type: usual });
    return true;
  }
  const chosen = await chooseDialog({
    title: t('dayClosure.headHomeTitle'),
    message: t('dayClosure.headHomeBody', { address }),
    items: CHOICES.map(({ label }) => ({ label: t(label) })),
  });
  // The first choice has index 0, so the test must be against null, not for truth. Index 1 opens
  // Waze.
  if (chosen !== null) await openChosenMap({ address, type: CHOICES[chosen]!.type });
  // Also true if nothing was chosen: it only says that there was an address.
  return true;
}
