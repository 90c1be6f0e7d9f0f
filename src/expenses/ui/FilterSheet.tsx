import { StyleSheet, Text, View } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { getFilterOptions } from '@/tax/periods';
import { ANY_CATEGORY, UNCATEGORISED } from '../list/filters';
import { categoryLabel } from '@/tax/expenseCategories';
import type { ExpensesData } from '../useExpensesData';

interface Props {
  visible: boolean;
  data: ExpensesData;
  onClose: () => void;
}

/** Chooses a period, and one of the categories in use. A choice closes the sheet. */
export function FilterSheet({ visible, data, onClose }: Props) {
  const texts = useTextStyles();
  const { categoriesInUse, uncategorisedCount, categoryFilter, setCategoryFilter } = data;
  const none = `${t('expenseCategories.uncategorised')} (${uncategorisedCount})`;
  const categories: [key: string, label: string][] = [
    [ANY_CATEGORY, t('expenses.allCategories')],
    ...(uncategorisedCount ? [[UNCATEGORISED, none] as [string, string]] : []),
    ...categoriesInUse.map((key): [string, string] => [key, categoryLabel(key)]),
  ];
  return (
    <Sheet
      closeButton
      animationType="fade"
      title={t('expenses.filterPeriod')}
      visible={visible}
      onClose={onClose}
    >
      <View style={styles.body}>
        <ChipRow label={t('expenses.filterPeriod')}>
          {getFilterOptions(data.fyStartMonth).map(({ id, label }) => (
            <Chip
              key={id}
              label={label}
              selected={id === data.filterType}
              onPress={() => {
                data.setFilterType(id);
                onClose();
              }}
            />
          ))}
        </ChipRow>
        {categories.length > 1 ? (
          <>
            <Text role="heading" style={texts.title}>
              {t('expenses.categoryFilterTitle')}
            </Text>
            <ChipRow label={t('expenses.categoryFilterTitle')}>
              {categories.map(([key, label]) => (
                <Chip
                  key={key}
                  label={label}
                  selected={key === categoryFilter}
                  onPress={() => {
                    setCategoryFilter(key);
                    onClose();
                  }}
                />
              ))}
            </ChipRow>
          </>
        ) : null}
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ body: { gap: Spacing.md } });
