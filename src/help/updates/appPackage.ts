import { settings } from '@/core/settings';

/** The newest Android package. Each address is new, so that no cache answers with an old one. */
export const apkDownloadUrl = (): string => `${settings.APK_URL()}?t=${Date.now()}`;
