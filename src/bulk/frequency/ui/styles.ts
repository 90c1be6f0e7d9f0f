import { StyleSheet } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

const makeStyles = (colors: ThemePalette) => {
  const texts = textStyles(colors);
  return StyleSheet.create({
    ...texts,
    warning: { ...texts.body, color: colors.warningText },
    warningLabel: { ...texts.label, color: colors.warningText },
    warningHint: { ...texts.hint, color: colors.warningText },
    successLabel: { ...texts.label, color: colors.successText },
    successHeading: { ...texts.heading, color: colors.successText },
    fill: { flex: 1 },
    page: { padding: Spacing.md, gap: Spacing.md },
    // On small phones, leaves room for the search above the keyboard: the footer goes behind it instead.
    viewport: { minHeight: 160 },
    list: { padding: Spacing.md },
    // The search field brings its own side margins.
    search: { marginHorizontal: -Spacing.md, marginBottom: -Spacing.sm },
    group: { gap: Spacing.sm },
    listHeader: { gap: Spacing.sm, marginBottom: Spacing.sm },
    spread: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      alignContent: 'center',
      justifyContent: 'space-between',
      columnGap: Spacing.md,
    },
    row: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    card: { paddingVertical: Spacing.sm, borderBottomWidth: 1, borderBottomColor: colors.border },
    note: { padding: Spacing.sm, borderRadius: Radius.md, backgroundColor: colors.bgSecondary },
    warningBox: {
      gap: Spacing.sm,
      padding: Spacing.md,
      borderRadius: Radius.md,
      backgroundColor: colors.warningBg,
    },
    steps: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
    },
    dimmed: { opacity: 0.6 },
  });
};

export const useSheetStyles = () => useThemedStyles(makeStyles);
