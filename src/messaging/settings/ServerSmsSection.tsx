import { Loading } from '@/app/ui/Loading';
import { RetryRow } from '@/app/ui/RetryRow';
import { t } from '@/i18n/messages';
import { useFreshSmsStatus } from '../useFreshSmsStatus';
import { ComingSoon } from './ui/ComingSoon';
import { TextingStatus } from './ui/TextingStatus';

/** The status and the settings of the texts that the backend sends to the business's clients. */
export const ServerSmsSection = ({ enabled }: { enabled: boolean }) => (enabled ? <Texting /> : null);

function Texting() {
  const { status, unavailable, isLoaded, retry } = useFreshSmsStatus();
  if (status) return <TextingStatus status={status} />;
  if (!isLoaded) return <Loading />;
  if (unavailable === 'not_open') return <ComingSoon />;
  if (unavailable !== 'error') return null;
  return <RetryRow message={t('sms.loadFailed')} onRetry={retry} />;
}
