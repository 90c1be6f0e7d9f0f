import { StyleSheet, View } from 'react-native';
import { AddButton } from '@/app/ui/AddButton';
import { LinkButton } from '@/app/ui/LinkButton';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';

interface Props {
  bottomInset: number;
  /** Without a handler, its button is missing. */
  onCreate?: () => void;
  onReports?: () => void;
}

/** A single button floats over the list. Two buttons stand in a dock below the list. */
export function InvoiceWorkspaceActions({ bottomInset, onCreate, onReports }: Props) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const create = onCreate && (
    <AddButton docked={!!onReports} label={t('invoices.newInvoice')} onPress={() => onCreate()} />
  );
  if (!onReports) return create;
  return (
    <View style={[styles.dock, { paddingBottom: Math.max(bottomInset, 12) }]}>
      <LinkButton icon="bar-chart-outline" label={t('invoices.reports')} onPress={onReports} />
      {create}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    dock: {
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'flex-end',
      gap: Spacing.md,
      paddingTop: Spacing.sm,
      paddingHorizontal: 20,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
      backgroundColor: colors.bgCanvas,
    },
  });
