import { StyleSheet, Text, View } from 'react-native';
import { textStyles, useTextStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { exactDollars, wholeDollars } from './basMoney';
import { BAS_LABEL_NAME_KEYS, type BasLabel } from './labels';

interface Props {
  label: BasLabel;
  exact: number;
  /** In whole dollars, as the form wants it. */
  whole: number;
}

/** A field of the form. The net amount stands out, and says if it is a refund. */
export function BasLabelRow({ label, exact, whole }: Props) {
  const texts = useTextStyles();
  const styles = useThemedStyles(makeStyles);
  const isNet = label === 'net';
  const isRefund = isNet && exact < 0;
  const name = t(BAS_LABEL_NAME_KEYS[label]);
  return (
    <View style={styles.row}>
      <Text style={[isNet ? texts.label : texts.hint, styles.name]}>
        {isNet ? `${name} · ${t(isRefund ? 'bas.refund' : 'bas.payable')}` : name}
      </Text>
      <View style={styles.amounts}>
        <Text style={[isNet ? texts.title : texts.label, isRefund && styles.refund]}>
          {wholeDollars(whole)}
        </Text>
        {Math.abs(exact - whole) >= 0.005 ? (
          <Text style={styles.exact}>{t('bas.exact', { amount: exactDollars(exact) })}</Text>
        ) : null}
      </View>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: { flexDirection: 'row', gap: Spacing.md },
    name: { flex: 1 },
    amounts: { alignItems: 'flex-end' },
    refund: { color: colors.successText },
    exact: textStyles(colors).hint,
  });
