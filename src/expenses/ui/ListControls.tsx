import { ActivityIndicator, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { IconButton } from '@/app/ui/IconButton';
import { SearchField } from '@/app/ui/SearchField';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { amountWithCents } from '@/core/money';
import { t } from '@/i18n/messages';
import { getCurrencySymbol, taxName, type TaxConfig } from '@/i18n/tax';
import { getFilterOptions } from '@/tax/periods';
import { ANY_CATEGORY, UNCATEGORISED } from '../list/filters';
import { categoryLabel } from '@/tax/expenseCategories';
import type { ExpensesData } from '../useExpensesData';
import { TagButton } from './TagButton';

/** With this width, the icons fit beside the button even on the narrowest phones, unless the text is large. */
const LEAST_ADD_WIDTH = 112;

interface Props {
  data: ExpensesData;
  country: string | null;
  tax: TaxConfig;
  onAdd: () => void;
  onFilter: () => void;
  onRules: () => void;
}

/** What stands above the list: the totals, the actions, the filters and the search. */
export function ListControls({ data, country, tax, onAdd, onFilter, onRules }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { fontScale } = useWindowDimensions();
  const { stats, exporting, hasLoaded } = data;
  const amount = (figure?: number) =>
    figure === undefined ? '–' : amountWithCents(figure, getCurrencySymbol(country));
  const taxWord = { tax: taxName(data.operatorCountry) };
  const isFiltered = data.filterType !== 'all' || data.categoryFilter !== ANY_CATEGORY;
  return (
    <View style={styles.controls}>
      <View style={styles.line}>
        <View style={styles.total}>
          <Text style={styles.hint}>
            {tax.taxReclaimable && data.isRegistered !== false
              ? t('expenses.totalEx', taxWord)
              : t('expenses.total')}
          </Text>
          <Text adjustsFontSizeToFit numberOfLines={1} style={styles.amount}>
            {amount(stats?.totalExGst)}
          </Text>
        </View>
        {tax.hasTaxFeatures && tax.taxReclaimable ? (
          <View style={styles.total}>
            <Text style={styles.hint}>{t('expenses.taxClaimable', taxWord)}</Text>
            <Text adjustsFontSizeToFit numberOfLines={1} style={[styles.amount, styles.claimable]}>
              {amount(stats?.gstClaimable)}
            </Text>
          </View>
        ) : null}
      </View>
      <View style={[styles.line, styles.wrapping]}>
        <Button
          icon="add"
          label={t('expenses.add')}
          onPress={onAdd}
          style={[styles.add, { minWidth: LEAST_ADD_WIDTH * fontScale }]}
        />
        <View style={styles.icons}>
          <View>
            <IconButton icon="funnel-outline" label={t('expenses.filterPeriod')} onPress={onFilter} />
            {isFiltered ? <View style={styles.dot} /> : null}
          </View>
          <IconButton icon="pricetags-outline" label={t('expenses.autoCategoriesTitle')} onPress={onRules} />
          {exporting ? (
            <ActivityIndicator aria-label={t('common.loading')} style={styles.busy} />
          ) : (
            <IconButton
              icon="download-outline"
              label={t('timesheets.exportCsv')}
              disabled={!hasLoaded}
              onPress={() => void data.handleExport()}
            />
          )}
        </View>
      </View>
      <ActiveFilters data={data} />
      <SearchField
        label={t('expenses.search')}
        clearLabel={t('phaseB1.clearExpenseSearch')}
        value={data.searchQuery}
        onChange={data.setSearchQuery}
      />
    </View>
  );
}

/** The filters that are set. A tap removes one. */
function ActiveFilters({ data }: Pick<Props, 'data'>) {
  const styles = useThemedStyles(makeStyles);
  const { filterType, categoryFilter, fyStartMonth } = data;
  const period = getFilterOptions(fyStartMonth).find(({ id }) => id === filterType);
  const hasCategory = categoryFilter !== ANY_CATEGORY;
  if (filterType === 'all' && !hasCategory) return null;
  return (
    <View style={styles.filters}>
      {period && filterType !== 'all' ? (
        <TagButton endIcon="close" label={period.label} onPress={() => data.setFilterType('all')} />
      ) : null}
      {hasCategory ? (
        <TagButton
          endIcon="close"
          label={categoryLabel(categoryFilter === UNCATEGORISED ? null : categoryFilter)}
          onPress={() => data.setCategoryFilter(ANY_CATEGORY)}
        />
      ) : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    controls: { gap: Spacing.sm, paddingTop: Spacing.md },
    line: { flexDirection: 'row', gap: Spacing.sm, paddingHorizontal: Spacing.md },
    wrapping: { flexWrap: 'wrap', alignItems: 'center' },
    icons: { flexDirection: 'row' },
    total: {
      flex: 1,
      padding: Spacing.sm + Spacing.xs,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    hint: textStyles(colors).hint,
    amount: textStyles(colors).heading,
    claimable: { color: colors.successText },
    add: { flex: 1 },
    dot: {
      position: 'absolute',
      top: 10,
      right: 10,
      width: 10,
      height: 10,
      borderRadius: 5,
      backgroundColor: colors.danger,
    },
    busy: { width: 48, height: 48 },
    filters: { flexDirection: 'row', flexWrap: 'wrap', gap: Spacing.sm, paddingHorizontal: Spacing.md },
  });
