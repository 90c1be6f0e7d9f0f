import type { ReactNode } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t, type TextKey } from '@/i18n/messages';
import type { ByState, StatusFilter } from '../types';
import { StatusFilterPill } from './StatusFilterPill';

interface Props {
  selected: StatusFilter;
  onSelect: (status: StatusFilter) => void;
  counts?: ByState | null;
  amounts?: ByState<string> | null;
  sizeControl: ReactNode;
  weeklyAvgLine?: string | null;
  /** Names what the list shows. */
  summary: string;
  periodLabel: string;
  onPeriod: () => void;
  /** A search or a period hides some rows. */
  restricted: boolean;
  onClear: () => void;
}

/** The figures and filters above the invoices list. The list adds the side margins. */
export function InvoiceWorkspaceControls(props: Props) {
  const { selected, onSelect, counts, amounts, weeklyAvgLine } = props;
  useLanguage();
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);

  const pill = (status: StatusFilter, state: keyof ByState, labelKey: TextKey) => ({
    label: t(labelKey),
    count: counts?.[state],
    amount: amounts?.[state],
    selected: selected === status,
    onPress: () => onSelect(selected === status ? 'all' : status),
  });

  return (
    <View>
      <View style={styles.top}>
        <View style={styles.pills}>
          <StatusFilterPill {...pill('unpaid', 'toInvoice', 'invoices.toInvoice')} tone="warning" />
          <StatusFilterPill {...pill('invoiced', 'owed', 'invoices.owed')} tone="primary" />
          <StatusFilterPill {...pill('paid', 'paid', 'invoices.paid')} tone="success" />
        </View>
        {props.sizeControl}
      </View>
      {weeklyAvgLine ? <Text style={styles.average}>{weeklyAvgLine}</Text> : null}
      <View style={styles.scope}>
        <Text aria-live="polite" style={styles.summary}>
          {props.summary}
        </Text>
        <Pressable
          role="button"
          aria-label={`${t('invoices.selectPeriod')}: ${props.periodLabel}`}
          onPress={() => props.onPeriod()}
          style={styles.period}
        >
          <Text style={styles.periodLabel}>{props.periodLabel}</Text>
          <Icon name="chevron-down" size={18} color={colors.primary} />
        </Pressable>
      </View>
      {props.restricted ? (
        <LinkButton label={t('invoices.clearFilters')} onPress={() => props.onClear()} style={styles.clear} />
      ) : null}
    </View>
  );
}

function makeStyles(colors: ThemePalette) {
  const { hint, label } = textStyles(colors);
  return StyleSheet.create({
    // The card size stays beside the last filter where they need a second line, as in Spanish.
    top: { flexDirection: 'row', alignItems: 'flex-end', gap: 6 },
    pills: { flex: 1, flexDirection: 'row', flexWrap: 'wrap', gap: 6 },
    average: { ...hint, fontSize: 13, marginTop: Spacing.sm, textAlign: 'center' },
    scope: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    summary: { ...label, flex: 1 },
    period: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.xs },
    periodLabel: { ...label, color: colors.primary },
    clear: { alignSelf: 'flex-start' },
  });
}
