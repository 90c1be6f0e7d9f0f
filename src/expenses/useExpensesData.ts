import { useState } from 'react';
import { useBusy } from '@/app/ui/useOneAtATime';
import { fetchBusiness } from '@/core/business';
import { toDateKey } from '@/core/businessDay';
import { humanizeDbError } from '@/core/dbErrors';
import { toastError } from '@/core/dialogs';
import { getCachedCountry } from '@/core/identity';
import { shareCsv } from '@/core/shareCsv';
import { inEnglish, t } from '@/i18n/messages';
import { getTaxConfig } from '@/i18n/tax';
import { generateExpenseCSV, getExpenseCSVFilename, withSource } from '@/tax/csv';
import type { ListPeriod } from '@/tax/periods';
import { summariseExpenses } from '@/tax/summaries';
import { countedExpenses } from '../../supabase/functions/_shared/expenses';
import { ANY_CATEGORY, daysOf, filterExpenses } from './list/filters';
import { useExpenseList } from './list/useExpenseList';
import { useRowActions } from './list/useRowActions';

/** The business's expenses, what the filters leave of them, and what a member can do with them. */
export function useExpensesData() {
  const list = useExpenseList();
  const actions = useRowActions(list);
  const [searchQuery, setSearchQuery] = useState('');
  const [filterType, setFilterType] = useState<ListPeriod>('all');
  const [categoryFilter, setCategoryFilter] = useState(ANY_CATEGORY);
  const [exporting, whileExporting] = useBusy();

  const { expenses = [], reviews = [], profile = null } = list.loaded ?? {};
  const operatorCountry = profile?.country ?? getCachedCountry();
  const customTaxRate = profile?.custom_tax_rate ?? null;
  const tax = getTaxConfig(operatorCountry, customTaxRate);
  const { fyStartMonth } = tax;
  const filteredExpenses = filterExpenses(
    expenses,
    { period: filterType, category: categoryFilter, search: searchQuery },
    fyStartMonth,
  );

  /** Exports the listed expenses for the accountant, without those held for review. */
  async function exportCsv(): Promise<void> {
    if (!list.loaded) return;
    try {
      const { country, custom_tax_rate, is_gst_registered, business_name } =
        profile ?? (await fetchBusiness(list.loaded.businessId));
      const counted = countedExpenses(filteredExpenses);
      const { start, end } = daysOf(filterType, fyStartMonth);
      const days = { startKey: start && toDateKey(start), endKey: end && toDateKey(end) };
      const source = { businessName: business_name?.trim(), ...days };
      const csv = inEnglish(() => {
        const list = generateExpenseCSV(counted, country, custom_tax_rate, is_gst_registered === true);
        return withSource(list, source, country);
      });
      const outcome = await shareCsv(getExpenseCSVFilename(source), csv);
      if (outcome === 'unavailable') toastError(t('alerts.sharingUnavailable'));
    } catch (error) {
      toastError(humanizeDbError(error, t('expenses.couldNotExportCsv')));
    }
  }

  const isRegistered = profile && profile.is_gst_registered === true;
  const stats = summariseExpenses(filteredExpenses, tax, isRegistered === true);
  return {
    ...actions,
    loading: list.loading,
    hasFailed: list.hasFailed,
    fetchExpenses: list.fetchExpenses,
    hasLoaded: list.loaded !== null,
    filteredExpenses,
    searchQuery,
    setSearchQuery,
    filterType,
    setFilterType,
    categoryFilter,
    setCategoryFilter,
    exporting,
    handleExport: () => whileExporting(exportCsv),
    operatorCountry,
    customTaxRate,
    fyStartMonth,
    /** Whether the business is registered for sales tax. Null until that is known. */
    isRegistered,
    /** Null until it is known how the business is taxed. */
    stats: profile && { totalExGst: stats.totalExGst, gstClaimable: stats.gstPaid },
    categoriesInUse: [...new Set(expenses.flatMap(({ category }) => category || []))],
    uncategorisedCount: expenses.filter(({ category }) => !category).length,
    /** The expenses that are held for review, whatever the filters. */
    reviewCount: expenses.filter(({ needs_review }) => needs_review === true).length,
    pendingAcceptIds: new Set(
      reviews
        .filter(({ kind, status }) => kind === 'accept' && status === 'queued')
        .map(({ expenseId }) => expenseId),
    ),
  };
}

export type ExpensesData = ReturnType<typeof useExpensesData>;
