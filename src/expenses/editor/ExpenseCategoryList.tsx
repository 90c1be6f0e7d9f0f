import { useMemo } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { chosenState } from '@/app/ui/chosenState';
import { Icon, type IconName } from '@/app/ui/Icon';
import { OpeningGuard } from '@/app/ui/TapGuard';
import { textStyles } from '@/app/ui/textStyles';
import {
  boldText,
  lightText,
  pickRowStyle,
  Radius,
  Spacing,
  type ThemePalette,
  useThemedStyles,
} from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { getExpenseCategories } from '@/tax/expenseCategories';

interface Props {
  country: string | null;
  /** The key of the chosen category. */
  selected: string | null;
  /** Listed first, with a badge. */
  suggested?: string | null;
  onSelect: (key: string) => void;
  /** Adds a row for no category. */
  onSelectUncategorised?: () => void;
  uncategorisedSelected?: boolean;
}

export function ExpenseCategoryList(props: Props) {
  const { country, selected, suggested, onSelect, onSelectUncategorised, uncategorisedSelected } = props;
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const categories = useMemo(() => {
    const offered = getExpenseCategories(country);
    const isFirst = ({ key }: (typeof offered)[number]) => key === suggested;
    return [...offered.filter(isFirst), ...offered.filter((category) => !isFirst(category))];
  }, [country, suggested]);

  return (
    <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.list}>
      {categories.map(({ key, icon, labelKey, hintKey }) => (
        <Row
          key={key}
          icon={icon}
          label={t(labelKey)}
          hint={t(hintKey)}
          isSelected={key === selected}
          isSuggested={key === suggested}
          onPress={() => onSelect(key)}
        />
      ))}
      {onSelectUncategorised ? (
        <Row
          icon="help-outline"
          label={t('expenseCategories.uncategorised')}
          hint={t('expenses.uncategorisedHint')}
          isSelected={!!uncategorisedSelected}
          onPress={onSelectUncategorised}
        />
      ) : null}
      <Text style={styles.disclaimer}>{t('expenses.categoryDisclaimer')}</Text>
      <OpeningGuard />
    </ScrollView>
  );
}

interface RowProps {
  icon: IconName;
  label: string;
  hint: string;
  isSelected: boolean;
  isSuggested?: boolean;
  onPress: () => void;
}

function Row({ icon, label, hint, isSelected, isSuggested, onPress }: RowProps) {
  const styles = useThemedStyles(makeStyles);
  const light = isSelected && styles.selectedText;
  return (
    <Pressable
      role="button"
      {...chosenState(isSelected)}
      onPress={onPress}
      style={({ pressed }) => [
        styles.row,
        isSuggested && styles.suggested,
        isSelected && styles.selected,
        pressed && styles.pressed,
      ]}
    >
      <View style={styles.badge}>
        <Icon name={icon} size={20} color={styles.label.color} />
      </View>
      <View style={styles.texts}>
        <View style={styles.heading}>
          <Text style={[styles.label, light]}>{label}</Text>
          {isSuggested ? <Text style={styles.suggestion}>{t('expenses.categorySuggested')}</Text> : null}
        </View>
        <Text numberOfLines={2} style={[styles.hint, light]}>
          {hint}
        </Text>
      </View>
      {isSelected ? <Icon name="checkmark" size={22} color={styles.selectedText.color} /> : null}
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    list: { gap: Spacing.sm, padding: Spacing.md },
    row: { ...pickRowStyle, borderColor: colors.border },
    suggested: { borderColor: colors.successText },
    selected: { borderColor: colors.textPrimary, backgroundColor: colors.textPrimary },
    pressed: { opacity: 0.5 },
    badge: {
      width: 40,
      height: 40,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: 20,
      backgroundColor: colors.bgSecondary,
    },
    texts: { flex: 1 },
    heading: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', columnGap: Spacing.sm },
    label: textStyles(colors).label,
    hint: textStyles(colors).hint,
    selectedText: { color: colors.bgCard },
    suggestion: {
      ...boldText(13),
      paddingHorizontal: Spacing.sm,
      borderRadius: Radius.sm,
      color: colors.successText,
      backgroundColor: colors.successBg,
    },
    disclaimer: { ...lightText(14), textAlign: 'center', color: colors.textSecondary },
  });
