/*
 * Shows the learned rules of a business in a sheet and lets the user delete them one by one. The
 * hook holds the rules and the state of loading; the sheet only chooses what to show for that
 * state and passes a deletion back to the hook. Each row turns the stored keys into a readable
 * store name, a category label and an icon.
 */
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { EmptyState } from '@/app/ui/EmptyState';
import { Icon } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { PageSheet } from '@/app/ui/PageSheet';
import { RetryRow } from '@/app/ui/RetryRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { categoryLabel, getExpenseCategory } from '@/tax/expenseCategories';
import { prettyVendor, type VendorRule } from './ruleData';
import { useVendorRules } from './useVendorRules';

interface Props {
  /**
   * Also starts the loading: the rules are fetched when this turns true.
   */
  visible: boolean;
  onClose: () => void;
}

/** The stores whose receipts get a category automatically. The backend learns these rules; members can delete them. */
export function AutoCategoriesModal({ visible, onClose }: Props) {
  const texts = useTextStyles();
  const { rules, loading, hasFailed, isUnavailable, reload, remove } = useVendorRules(visible);
  // Shared by the full-page message and the row above the list, so both say the same and retry the
  // same way.
  const failed = { message: t('expenses.rulesCouldNotLoad'), onRetry: () => void reload() };
  // The order of the cases matters. A failure fills the sheet only when there are no rules to
  // show; with rules from an earlier opening, the list stays and gets a retry row on top. An empty
  // list has two texts, as "no rules yet" differs from "the table doesn't exist".
  return (
    <PageSheet visible={visible} title={t('expenses.autoCategoriesTitle')} onClose={onClose}>
      <Text style={[texts.hint, styles.intro]}>{t('expenses.autoCategoriesIntro')}</Text>
      {loading ? (
        <Loading />
      ) : hasFailed && !rules.length ? (
        <LoadFailed {...failed} />
      ) : (
        <FlatList
          data={rules}
          keyExtractor={({ id }) => id}
          renderItem={({ item }) => <RuleRow rule={item} onDelete={() => void remove(item)} />}
          ListHeaderComponent={hasFailed ? <RetryRow {...failed} /> : undefined}
          ListEmptyComponent={
            <EmptyState
              text={t(isUnavailable ? 'expenses.autoCategoriesUnavailable' : 'expenses.autoCategoriesEmpty')}
            />
          }
          contentContainerStyle={styles.list}
        />
      )}
    </PageSheet>
  );
}

/**
 * A category that isn't in the known list has no icon of its own and gets the price tag.
 */
function RuleRow({ rule, onDelete }: { rule: VendorRule; onDelete: () => void }) {
  const texts = useTextStyles();
  const { bgSecondary, danger, textPrimary } = useTheme();
  return (
    <View style={styles.row}>
      <View style={[styles.badge, { backgroundColor: bgSecondary }]}>
        <Icon
          name={getExpenseCategory(rule.category)?.icon ?? 'pricetag-outline'}
          size={20}
          color={textPrimary}
        />
      </View>
      <View style={styles.words}>
        <Text numberOfLines={1} style={texts.label}>
          {prettyVendor(rule.vendor_key)}
        </Text>
        <Text numberOfLines={1} style={texts.hint}>
          {categoryLabel(rule.category)}
        </Text>
      </View>
      <IconButton icon="trash-outline" color={danger} label={t('common.delete')} onPress={onDelete} />
    </View>
  );
}

/**
 * The list's content grows to the full height, so that the empty state has the whole space below
 * the intro. The badge's radius is half its width, which makes it a circle.
 */
const styles = StyleSheet.create({
  intro: { paddingHorizontal: Spacing.md, paddingVertical: Spacing.sm },
  list: { flexGrow: 1, paddingHorizontal: Spacing.md },
  row: { minHeight: 64, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm + Spacing.xs },
  badge: { width: 40, height: 40, alignItems: 'center', justifyContent: 'center', borderRadius: 20 },
  words: { flex: 1 },
});
