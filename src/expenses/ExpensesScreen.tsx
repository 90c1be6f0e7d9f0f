import { useState } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { AppHeader } from '@/app/header/AppHeader';
import { Icon } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { FieldScrollView, renderFieldScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { KeyboardSafeView } from '@/app/ui/KeyboardSafeView';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { RetryRow } from '@/app/ui/RetryRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { toastError } from '@/core/dialogs';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { getTaxConfig, taxName } from '@/i18n/tax';
import { useSwipeRegistry } from '@/run/cards/swipeRow';
import { AddExpenseModal } from './editor/AddExpenseModal';
import { ExpenseCategorySheet } from './ExpenseCategorySheet';
import { ReceiptForwardCard } from './forwarding/ReceiptForwardCard';
import { openReceipt } from '@/core/receipts';
import { ReceiptViewer } from '@/app/ReceiptViewer';
import { AutoCategoriesModal } from './rules/AutoCategoriesModal';
import type { Expense } from './types';
import { ExpenseRow } from './ui/ExpenseRow';
import { FilterSheet } from './ui/FilterSheet';
import { ListControls } from './ui/ListControls';
import { useExpensesData } from './useExpensesData';

const NO_RECEIPT = { visible: false, imageUrl: null, text: null };

/** What the business spends. Receipts that came by e-mail only count after a member has accepted them. */
export function ExpensesScreen() {
  useLanguage();
  const { bgCanvas } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const data = useExpensesData();
  const registry = useSwipeRegistry();
  const [openSheet, setOpenSheet] = useState<'editor' | 'filter' | 'rules' | null>(null);
  const [editExpense, setEditExpense] = useState<Expense | null>(null);
  const [categoryTarget, setCategoryTarget] = useState<Expense | null>(null);
  const [receipt, setReceipt] = useState<{ visible: boolean; imageUrl: string | null; text: string | null }>(
    NO_RECEIPT,
  );
  const country = data.operatorCountry;
  const tax = getTaxConfig(country, data.customTaxRate);
  const closeSheet = () => setOpenSheet(null);

  function edit(expense: Expense | null): void {
    setEditExpense(expense);
    setOpenSheet('editor');
  }

  async function handleViewReceipt(path: string): Promise<void> {
    const opened = await openReceipt(path);
    if (!opened) toastError(t('expenses.openReceiptFailed'));
    if (opened?.kind === 'image') setReceipt({ visible: true, imageUrl: opened.link, text: null });
    if (opened?.kind === 'text') setReceipt({ visible: true, imageUrl: null, text: opened.text });
  }

  // Stable callbacks, so that typing a search renders no row again.
  const row = {
    registry,
    country,
    taxLabel: taxName(country),
    onOpen: useStableCallback(edit),
    onChangeCategory: setCategoryTarget,
    onAccept: useStableCallback(data.handleAccept),
    onViewReceipt: useStableCallback(handleViewReceipt),
    onDelete: useStableCallback(data.handleDelete),
  };

  return (
    <View style={[styles.screen, { backgroundColor: bgCanvas }]}>
      <AppHeader title={t('expenses.title')} />
      <KeyboardSafeView>
        {/* With a second view that scrolls to the top, an iPhone's status bar would no longer do so with the list. */}
        <FieldScrollView bounces={false} scrollsToTop={false} style={styles.controls}>
          <ListControls
            data={data}
            country={country}
            tax={tax}
            onAdd={() => edit(null)}
            onFilter={() => setOpenSheet('filter')}
            onRules={() => setOpenSheet('rules')}
          />
        </FieldScrollView>
        {data.loading ? <Loading /> : null}
        {!data.loading && !data.hasLoaded ? (
          <LoadFailed message={t('expenses.couldNotLoad')} onRetry={() => void data.fetchExpenses()} />
        ) : null}
        {!data.loading && data.hasLoaded ? (
          <FlatList
            renderScrollComponent={renderFieldScrollView}
            data={data.filteredExpenses}
            keyExtractor={({ id }) => id}
            renderItem={({ item }) => (
              <ExpenseRow {...row} expense={item} isAcceptWaiting={data.pendingAcceptIds.has(item.id)} />
            )}
            windowSize={5}
            ListHeaderComponent={
              <View style={styles.header}>
                {data.hasFailed ? (
                  <RetryRow message={t('expenses.couldNotLoad')} onRetry={() => void data.fetchExpenses()} />
                ) : null}
                {/* While the keyboard is open, they would hide what a search finds. They stay mounted, as the list would
                    jump once the address for receipts has loaded again. */}
                <View style={[styles.header, data.searchQuery ? styles.hidden : null]}>
                  <ReceiptForwardCard country={country} />
                  <InlineError
                    variant="banner"
                    message={data.reviewCount ? t('expenses.reviewBanner') : null}
                  />
                </View>
              </View>
            }
            ListEmptyComponent={<NoExpenses />}
            keyboardShouldPersistTaps="handled"
            style={styles.rows}
            contentContainerStyle={[styles.list, { paddingBottom: bottom + 80 }]}
          />
        ) : null}
      </KeyboardSafeView>

      <AddExpenseModal
        visible={openSheet === 'editor'}
        expenseToEdit={editExpense}
        // After a change the list stays where it is scrolled to. A new expense is listed at the top.
        onSuccess={() => void data.fetchExpenses(editExpense !== null)}
        // Its row would show the old amount until the list is loaded, or for long if that fails.
        onChanged={data.showStored}
        onClose={closeSheet}
      />
      <FilterSheet visible={openSheet === 'filter'} data={data} onClose={closeSheet} />
      <AutoCategoriesModal visible={openSheet === 'rules'} onClose={closeSheet} />
      <ExpenseCategorySheet
        visible={categoryTarget !== null}
        country={country}
        selected={categoryTarget?.category ?? null}
        subtitle={categoryTarget?.vendor || categoryTarget?.description}
        onPick={(key) => {
          setCategoryTarget(null);
          if (categoryTarget) void data.handleSetCategory(categoryTarget, key);
        }}
        onClose={() => setCategoryTarget(null)}
      />
      <ReceiptViewer {...receipt} onClose={() => setReceipt(NO_RECEIPT)} />
    </View>
  );
}

/** Also shown when the filters leave no expense. */
function NoExpenses() {
  const texts = useTextStyles();
  return (
    <View style={styles.empty}>
      <Icon name="receipt-outline" size={48} color={useTheme().textSecondary} />
      <Text style={texts.title}>{t('expenses.empty')}</Text>
      <Text style={[texts.quiet, styles.centred]}>{t('expenses.emptySub')}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  // On a small phone they shrink above the keyboard, so that the search and the first row stay visible.
  controls: { flexGrow: 0, flexShrink: 1 },
  rows: { flex: 1, minHeight: 132 },
  header: { gap: Spacing.sm },
  hidden: { display: 'none' },
  list: { flexGrow: 1, gap: Spacing.sm, padding: Spacing.md },
  empty: { alignItems: 'center', gap: Spacing.sm, padding: Spacing.xl },
  centred: { textAlign: 'center' },
});
