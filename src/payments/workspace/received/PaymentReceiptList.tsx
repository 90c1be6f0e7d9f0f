import { useMemo, useState } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Button } from '@/app/ui/Button';
import { EmptyState } from '@/app/ui/EmptyState';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { resolveBusinessTz } from '@/core/businessDay';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { PullToReload } from '@/platform/pullToReload';
import { type FeedPanelProps, PaymentsFeedPanel } from './PaymentsFeedPanel';
import { type ListedReceipt, listedReceipts } from './listedReceipts';
import { BankNewsRow } from './ui/BankNewsRow';
import { PaidWorkSheet } from './ui/PaidWorkSheet';
import { ReceiptCard } from './ui/ReceiptCard';
import { useBankSheet } from './useBankSheet';
import { useReceipts } from './useReceipts';

interface Props extends Omit<FeedPanelProps, 'part'> {
  country: string | null;
  tzid?: string | null;
  /** A new value reads the payments again. */
  reloadKey: number;
  /** Each new value other than 0 opens the bank sheet. Set it back to 0 in `onBankOpened`. */
  openBank: number;
  onBankOpened: () => void;
  onOpenInvoice: (invoiceId: string) => void;
  onOpenClient: (clientId: string) => void;
}

/** The payments tab: the money that came in, by day, newest first. */
export function PaymentReceiptList(props: Props) {
  const { country, tzid, reloadKey, openBank, onBankOpened, onOpenInvoice, onOpenClient, ...panel } = props;
  const language = useLanguage();
  const texts = useTextStyles();
  const { bottom } = useSafeAreaInsets();
  const list = useReceipts(reloadKey);
  const bankSheet = useBankSheet(panel.focus, openBank, onBankOpened);
  const [paidWork, setPaidWork] = useState<ListedReceipt | null>(null);
  const lines = useMemo(
    () => listedReceipts(list.receipts, country, resolveBusinessTz(tzid)),
    // eslint-disable-next-line react/exhaustive-deps -- the lines are in the app's language
    [list.receipts, country, tzid, language],
  );

  const hasBankSheet = panel.hasFeed && panel.isOwner;
  const feed = (
    <PaymentsFeedPanel
      {...panel}
      part="feed"
      onAttentionChange={() => {
        panel.onAttentionChange();
        list.reload();
      }}
    />
  );

  function open(line: ListedReceipt): void {
    if (line.receipt.invoiceId) onOpenInvoice(line.receipt.invoiceId);
    else setPaidWork(line);
  }

  return (
    <>
      <FlatList
        data={lines}
        keyExtractor={({ receipt }) => receipt.key}
        renderItem={({ item }) => (
          <ReceiptCard line={item} onOpen={() => open(item)} onOpenClient={onOpenClient} />
        )}
        ListHeaderComponent={
          <View style={styles.header}>
            <PaymentsFeedPanel {...panel} part="actions" />
            {hasBankSheet ? <BankNewsRow onPress={bankSheet.open} /> : null}
            <Text role="heading" style={[texts.heading, styles.heading]}>
              {t('phase7.paymentsReceived')}
            </Text>
          </View>
        }
        ListFooterComponent={
          <View style={styles.footer}>
            <ListEnd {...list} />
            {hasBankSheet ? null : feed}
          </View>
        }
        onEndReached={list.loadMore}
        onEndReachedThreshold={0.3}
        refreshControl={
          <PullToReload refreshing={list.loading === 'first' && lines.length > 0} onRefresh={list.reload} />
        }
        contentContainerStyle={[styles.list, { paddingBottom: bottom + Spacing.md }]}
      />
      {hasBankSheet ? (
        <Sheet
          ownCloseButton
          title={t('phase7.bankSheetTitle')}
          visible={bankSheet.isOpen}
          onClose={bankSheet.close}
        >
          {bankSheet.isOpen ? feed : null}
          <Button variant="quiet" label={t('common.close')} onPress={bankSheet.close} style={styles.close} />
        </Sheet>
      ) : null}
      <PaidWorkSheet line={paidWork} onOpenInvoice={onOpenInvoice} onClose={() => setPaidWork(null)} />
    </>
  );
}

/** The end of the list, or what an empty list shows. */
function ListEnd({
  receipts,
  loading,
  hasFailed,
  hasMore,
  reload,
  loadMore,
}: ReturnType<typeof useReceipts>) {
  const isEmpty = receipts.length === 0;
  if (loading === 'more' || (loading && (isEmpty || hasFailed))) return <Loading />;
  if (hasFailed) return <LoadFailed message={t('phase7.receiptsUnavailable')} onRetry={reload} />;
  if (isEmpty) return <EmptyState text={t('phase7.noPayments')} />;
  return hasMore ? <Button variant="quiet" label={t('invoices.loadMore')} onPress={loadMore} /> : null;
}

const styles = StyleSheet.create({
  list: { padding: Spacing.md },
  header: { gap: Spacing.sm },
  heading: { marginTop: Spacing.sm },
  footer: { gap: Spacing.md, paddingVertical: Spacing.md },
  close: { marginTop: Spacing.md },
});
