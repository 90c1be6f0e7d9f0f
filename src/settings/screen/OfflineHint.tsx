import { LoadFailed } from '@/app/ui/LoadFailed';
import { RetryRow } from '@/app/ui/RetryRow';
import { t } from '@/i18n/messages';
import { useSettingsStore } from './useSettingsStore';

/** Shown while the settings could not be loaded for want of a network, also in the place of a view of them. */
export function OfflineHint({ isWhole = false }: { isWhole?: boolean }) {
  const { store, settings } = useSettingsStore();
  if (!settings.isOffline) return null;
  const Look = isWhole ? LoadFailed : RetryRow;
  return <Look message={t('settings.offlinePaused')} onRetry={() => void store.fetchInitialData()} />;
}
