import { buildSettings } from '@/core/buildSettings';
import { t } from '@/i18n/messages';
import { copyText } from '@/platform/clipboard';
import { links } from '@/platform/links';
import { storage } from '@/platform/storage';
import { confirmDialog, toast, toastError } from '@/core/dialogs';

export const MAP_APP_LABELS = { google: 'Google Maps', waze: 'Waze', apple: 'Apple Maps' } as const;

export type MapApp = keyof typeof MAP_APP_LABELS;

export type MapChoice = MapApp | 'copy';

const isMapApp = (text: string): text is MapApp => Object.hasOwn(MAP_APP_LABELS, text);

const KEY = 'tavrel_default_map_app';

let usual: Promise<MapApp | null> | undefined;

/**
 * The default app on this phone. If it is null, screens ask each time. Also called at the start of the app, as Safari
 * opens no page if the app has read from storage since the tap.
 */
export const getDefaultMapApp = (): Promise<MapApp | null> =>
  (usual ??= storage.get(KEY).then(
    (stored) => (stored !== null && isMapApp(stored) ? stored : null),
    () => null,
  ));

export function setDefaultMapApp(app: MapApp | null): void {
  usual = Promise.resolve(app);
  (app ? storage.set(KEY, app) : storage.remove(KEY)).catch(() => {});
}

/** Offers to make the app the default, then calls `then` in any case. */
export async function promptSetDefault(app: MapApp, then: () => void | Promise<void>): Promise<void> {
  const isKept = await confirmDialog({
    title: t('client.mapSetDefaultTitle'),
    message: t('client.mapSetDefaultBody', { app: MAP_APP_LABELS[app] }),
    confirmText: t('common.yes'),
    cancelText: t('common.no'),
  });
  if (isKept) setDefaultMapApp(app);
  await then();
}

const addressIn: Record<MapApp, (query: string) => string> = {
  google: (query) => `${buildSettings.googleMapsUrl()}/maps/search/?api=1&query=${query}`,
  waze: (query) => `${buildSettings.wazeUrl()}/ul?q=${query}&navigate=yes`,
  apple: (query) => `${buildSettings.appleMapsUrl()}/?q=${query}`,
};

interface Destination {
  /** A text or a place record. */
  address: unknown;
  type: MapChoice;
  /** Called after copying, instead of showing a toast. */
  onCopy?: () => void;
}

export async function openMap({ address, type, onCopy }: Destination): Promise<void> {
  const text = textOf(address);
  if (!text) {
    toastError(t('client.mapNoAddressBody'));
    return;
  }
  if (type === 'copy') {
    await copyText(text);
    if (onCopy) onCopy();
    else toast(t('client.addressCopiedToClipboard'));
    return;
  }
  if (!isMapApp(type)) return;
  const url = addressIn[type](encodeURIComponent(text));
  try {
    if (await links.canOpen(url)) await links.open(url);
    else toastError(t('client.couldNotOpenMaps', { type }));
  } catch {
    toastError(t('client.failedToOpenMapApp'));
  }
}

/** Opens the app that was chosen from the list. Offers to make it the default if there is none. */
export async function openChosenMap(destination: Destination): Promise<void> {
  const { type } = destination;
  const open = () => openMap(destination);
  await (type === 'copy' || (await getDefaultMapApp()) ? open() : promptSetDefault(type, open));
}

function textOf(address: unknown): string {
  if (typeof address === 'string') return address.trim();
  if (typeof address !== 'object' || address === null) return '';
  const place = address as Partial<Record<'formatted_address' | 'address' | 'name', unknown>>;
  const texts = [place.formatted_address, place.address, place.name];
  return texts.map((text) => (typeof text === 'string' ? text.trim() : '')).find(Boolean) ?? '';
}
