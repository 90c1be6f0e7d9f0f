import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Loading } from '@/app/ui/Loading';
import { PageSheet } from '@/app/ui/PageSheet';
import { RetryRow } from '@/app/ui/RetryRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { fromCents } from '@/core/money';
import { useLanguage } from '@/i18n/language';
import { getDateLocale } from '@/i18n/locale';
import { getLanguage, t } from '@/i18n/messages';
import { WebPage } from '@/platform/webPage';
import type { TestTransaction } from './sandboxData';
import { useSandbox } from './useSandbox';

/** Lets the owner look at the bank-data provider's test bank. */
export function FiskilSandboxPanel() {
  useLanguage();
  const texts = useTextStyles();
  const sandbox = useSandbox();
  return (
    <>
      <Button variant="quiet" label={t('fiskilSandbox.open')} onPress={sandbox.open} />
      <PageSheet visible={sandbox.isOpen} title={t('fiskilSandbox.title')} onClose={sandbox.close}>
        <Text style={[texts.hint, styles.notice]}>{t('fiskilSandbox.notice')}</Text>
        {sandbox.page ? <Connecting {...sandbox} page={sandbox.page} /> : <Accounts {...sandbox} />}
      </PageSheet>
    </>
  );
}

type Sandbox = ReturnType<typeof useSandbox>;

const Connecting = ({ page, hasPageFailed, ...sandbox }: Sandbox & { page: string }) => (
  <View style={styles.page}>
    <Button variant="quiet" label={t('fiskilSandbox.cancelConnection')} onPress={sandbox.leavePage} />
    {hasPageFailed ? (
      <RetryRow message={t('fiskilSandbox.failed')} onRetry={() => void sandbox.connect()} />
    ) : (
      <WebPage url={page} mayOpen={sandbox.mayOpen} onFail={sandbox.failPage} />
    )}
  </View>
);

function Accounts({ accounts, accountId, transactions, isBusy, hasFailed, isLoaded, ...sandbox }: Sandbox) {
  const texts = useTextStyles();
  return (
    <ScrollView contentContainerStyle={styles.list}>
      <Button label={t('fiskilSandbox.connect')} onPress={() => void sandbox.connect()} />
      <Button variant="quiet" label={t('fiskilSandbox.refresh')} onPress={() => void sandbox.refresh()} />
      {isBusy ? <Loading /> : null}
      {hasFailed ? (
        <RetryRow message={t('fiskilSandbox.failed')} onRetry={() => void sandbox.refresh()} />
      ) : null}
      {isLoaded && !hasFailed && accounts.length === 0 ? (
        <Text style={texts.quiet}>{t('fiskilSandbox.noAccounts')}</Text>
      ) : null}
      {accounts.map(({ id, name, mask }) => (
        <View key={id}>
          <Button
            variant="quiet"
            label={mask ? `${name} · ${mask}` : name}
            onPress={() => void sandbox.select(id)}
          />
          {id === accountId ? <Text style={texts.hint}>{t('fiskilSandbox.selected')}</Text> : null}
        </View>
      ))}
      {transactions.map((transaction) => (
        <TransactionCard key={transaction.id} {...transaction} />
      ))}
      {isLoaded && accountId && !isBusy && !hasFailed && transactions.length === 0 ? (
        <Text style={texts.quiet}>{t('fiskilSandbox.noTransactions')}</Text>
      ) : null}
      {sandbox.nextCursor && accountId ? (
        <Button variant="quiet" label={t('fiskilSandbox.more')} onPress={() => void sandbox.loadMore()} />
      ) : null}
    </ScrollView>
  );
}

function TransactionCard({ amountCents, currency, description, status, dateTime }: TestTransaction) {
  const texts = useTextStyles();
  const locale = getLanguage() === 'es' ? 'es-AU' : getDateLocale('AU');
  const day = { dateStyle: 'medium', timeZone: 'Australia/Brisbane' } as const;
  const state = t(status === 'POSTED' ? 'fiskilSandbox.posted' : 'fiskilSandbox.pending');
  return (
    <View>
      <Text style={texts.label}>
        {fromCents(amountCents).toLocaleString(locale, { style: 'currency', currency })}
      </Text>
      <Text style={texts.body}>{description || t('fiskilSandbox.noDescription')}</Text>
      <Text style={texts.hint}>
        {dateTime ? `${state} · ${new Date(dateTime).toLocaleDateString(getDateLocale('AU'), day)}` : state}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  notice: { paddingHorizontal: Spacing.md, paddingTop: Spacing.sm },
  page: { flex: 1, gap: Spacing.sm, padding: Spacing.md },
  list: { gap: Spacing.sm, padding: Spacing.md },
});
