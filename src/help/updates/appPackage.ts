import { settings } from '@/core/settings';

/** The newest Android package. The address changes, so that no cache returns an old package. */
export const apkDownloadUrl = (): string => `${settings.APK_URL()}?t=${Date.now()}`;
