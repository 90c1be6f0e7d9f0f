import { useEffect, useState } from 'react';
import { useLoad } from '@/app/ui/useLoad';
import { buildSettings } from '@/core/buildSettings';
import { onAppStateChange } from '@/platform/appState';
import { links } from '@/platform/links';
import { storefront } from '@/platform/storefront';

/** Pages of our web site on which something is bought. */
export const PURCHASE_URLS = {
  get texts() {
    return `${buildSettings.siteUrl()}/account/texts`;
  },
};

/** App stores restrict links to purchases outside the store. The App Store in the United States allows them. */
const storePurchaseAllowed = (platform: string, storeCountry?: string | null): boolean =>
  platform === 'web' || (platform === 'ios' && storeCountry === 'USA');

const readPurchasePermission = async (): Promise<boolean> =>
  storePurchaseAllowed(storefront.platform, await storefront.readCountry().catch(() => null));

export async function openPurchaseDestination(kind: keyof typeof PURCHASE_URLS): Promise<boolean> {
  if (!(await readPurchasePermission())) return false;
  return links.open(PURCHASE_URLS[kind]).then(
    () => true,
    () => false,
  );
}

/** Whether links to purchases may be shown. False until checked, as the store's country can change. */
export function useStorePurchase(): boolean {
  // Each new object makes `useLoad` forget the last answer.
  const [check, setCheck] = useState({ isDue: true });
  useEffect(() => storefront.onCountryChange(() => setCheck({ isDue: true })), []);
  useEffect(() => onAppStateChange((state) => setCheck({ isDue: state === 'active' })), []);
  return useLoad(async () => check.isDue && readPurchasePermission(), [check]).data ?? false;
}
