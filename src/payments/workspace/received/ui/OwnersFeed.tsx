import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { ConnectedBanksCard } from '@/bankfeed/connections/ConnectedBanksCard';
import { LiveBankFeed } from '@/bankfeed/live/LiveBankFeed';
import { bankFeedDateCountry } from '@/app/bankFeedRegion';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import type { BankConnection } from '../../../../../supabase/functions/_shared/bank/types';
import { feedStatusText, isLinked } from '../feedStatus';

interface Props {
  focus?: string;
  onAttentionChange: () => void;
}

/** The linked banks and their payments. `ConnectedBanksCard` loads the connections, and the rest waits for them. */
export function OwnersFeed({ focus, onAttentionChange }: Props) {
  const texts = useTextStyles();
  const [connections, setConnections] = useState<BankConnection[] | 'unreadable' | null>(null);
  const [reloadKey, setReloadKey] = useState(0);
  const reload = () => setReloadKey((key) => key + 1);

  if (connections === 'unreadable') {
    return <LoadFailed message={t('phase7.feedUnavailable')} onRetry={() => setConnections(null)} />;
  }
  return (
    <>
      {connections ? (
        <>
          <View style={styles.status}>
            <Text style={[texts.hint, styles.statusText]}>
              {feedStatusText(connections, getDateLocale(bankFeedDateCountry()))}
            </Text>
            <LinkButton label={t('phase7.refresh')} onPress={reload} />
          </View>
          <LiveBankFeed matchedAsDetails reloadKey={reloadKey} focus={focus} onChanged={onAttentionChange} />
        </>
      ) : null}
      <ConnectedBanksCard
        key={reloadKey}
        onConnections={setConnections}
        onReadFailed={() => setConnections('unreadable')}
        onChanged={() => {
          reload();
          onAttentionChange();
        }}
      />
      {connections && !connections.some(isLinked) ? (
        <Text style={texts.quiet}>{t('phase7.linkYourBank')}</Text>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  status: { flexDirection: 'row', alignItems: 'center', gap: Spacing.md },
  statusText: { flex: 1 },
});
