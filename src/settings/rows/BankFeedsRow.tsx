import { useScreenLoad } from '@/app/useScreenLoad';
import { openScreen } from '@/app/navigation/ref';
import { listBankConnections } from '@/bankfeed/connections/connectionsData';
import { t } from '@/i18n/messages';
import { SettingRow } from '@/app/ui/SettingRow';
import { bankFeedsRowState, bankFeedsUnavailableKey } from './bankFeedsRow';

const ICON = 'swap-horizontal-outline';

/** Leads to the linked banks, or says why there are none here. */
export function BankFeedsRow() {
  const state = bankFeedsRowState();
  if (state === 'hidden') return null;
  if (state === 'eligible') return <LinkedBanks />;
  return (
    <SettingRow
      icon={ICON}
      title={t('settings.bankFeeds')}
      value={t(bankFeedsUnavailableKey())}
      testID="settings-bank-feeds-row-unavailable"
    />
  );
}

function LinkedBanks() {
  const { data: count } = useScreenLoad(countLinked, []);
  const linked = count ? t('settings.bankFeedsLinked', { count }) : t('settings.bankFeedsLinkPrompt');
  return (
    <SettingRow
      icon={ICON}
      title={t('settings.bankFeeds')}
      value={count === undefined ? undefined : linked}
      testID="settings-bank-feeds-row"
      onPress={() => openScreen('JobHistory', { tab: 'payments', focus: 'bank' })}
    />
  );
}

async function countLinked(): Promise<number> {
  const connections = await listBankConnections();
  // After a failed load, the last count stays.
  if (!connections) throw new Error('The linked banks could not be read');
  return connections.filter(({ status }) => status === 'active').length;
}
