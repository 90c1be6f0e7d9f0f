import { settings } from '@/core/settings';

/** The newest Android package, which lies with the Australian backend for all regions. Never a cached one. */
export const apkDownloadUrl = (): string =>
  `${settings.AU().url}/storage/v1/object/public/App_Download/Tavrel.apk?t=${Date.now()}`;
