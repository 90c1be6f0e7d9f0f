import { useEffect, useState } from 'react';
import { Loading } from '@/app/ui/Loading';
import { RetryRow } from '@/app/ui/RetryRow';
import { t } from '@/i18n/messages';
import { onAppStateChange } from '@/platform/appState';
import { fetchServerSmsStatus, useServerSmsStatus, useServerSmsUnavailable } from '../serverSms';
import { ComingSoon } from './ui/ComingSoon';
import { TextingStatus } from './ui/TextingStatus';

/** The texts that we send to the business's clients: how the business stands with them, and their settings. */
export const ServerSmsSection = ({ enabled }: { enabled: boolean }) => (enabled ? <Texting /> : null);

function Texting() {
  const status = useServerSmsStatus(true);
  const unavailable = useServerSmsUnavailable();
  const [isLoaded, setIsLoaded] = useState(false);

  useEffect(() => {
    void fetchServerSmsStatus().then(() => setIsLoaded(true));
    // Credits may have been bought in the browser meanwhile.
    return onAppStateChange((state) => {
      if (state === 'active') void fetchServerSmsStatus(true);
    });
  }, []);

  async function retry(): Promise<void> {
    setIsLoaded(false);
    await fetchServerSmsStatus(true);
    setIsLoaded(true);
  }

  if (status) return <TextingStatus status={status} />;
  if (!isLoaded) return <Loading />;
  if (unavailable === 'not_open') return <ComingSoon />;
  if (unavailable !== 'error') return null;
  return <RetryRow message={t('sms.loadFailed')} onRetry={() => void retry()} />;
}
