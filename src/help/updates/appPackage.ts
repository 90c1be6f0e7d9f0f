import { buildSettings } from '@/core/buildSettings';

/** The newest Android package. The address changes, so that no cache returns an old package. */
export const apkDownloadUrl = (): string => `${buildSettings.APK_URL()}?t=${Date.now()}`;
