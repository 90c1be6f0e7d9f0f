import { useEffect, useState } from 'react';
import { Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { Loading } from '@/app/ui/Loading';
import { useTextStyles } from '@/app/ui/textStyles';
import { t } from '@/i18n/messages';
import { onAppStateChange } from '@/platform/appState';
import { fetchServerSmsStatus, useServerSmsStatus, useServerSmsUnavailable } from '../serverSms';
import { ComingSoon } from './ui/ComingSoon';
import { TextingStatus } from './ui/TextingStatus';

/** The texts that we send to the business's clients: how the business stands with them, and their settings. */
export const ServerSmsSection = ({ enabled }: { enabled: boolean }) => (enabled ? <Texting /> : null);

function Texting() {
  const texts = useTextStyles();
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
  return (
    <View>
      <Text role="alert" style={texts.quiet}>
        {t('sms.loadFailed')}
      </Text>
      <LinkButton label={t('sms.retry')} onPress={() => void retry()} />
    </View>
  );
}
