import { StyleSheet, View } from 'react-native';
import { AddButton } from '@/app/ui/AddButton';
import { LinkButton } from '@/app/ui/LinkButton';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';

interface Props {
  bottomInset: number;
  /** Without it there is no button; so with the next. */
  onCreate?: () => void;
  onReports?: () => void;
}

/** A dock below the list, so that its button covers no row's amount. */
export function InvoiceWorkspaceActions({ bottomInset, onCreate, onReports }: Props) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={[styles.dock, { paddingBottom: Math.max(bottomInset, 12) }]}>
      {onReports ? (
        <LinkButton icon="bar-chart-outline" label={t('invoices.reports')} onPress={onReports} />
      ) : null}
      {onCreate ? <AddButton docked label={t('invoices.newInvoice')} onPress={() => onCreate()} /> : null}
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
