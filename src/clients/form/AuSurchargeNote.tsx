import { type StyleProp, StyleSheet, Text, type TextStyle } from 'react-native';
import { useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { noSurcharge, surchargeEndingSoon } from '../../../supabase/functions/_shared/fees/surcharge';

interface Props {
  country?: string | null;
  style?: StyleProp<TextStyle>;
}

/** Australia's rules on card fees. Renders nothing in other countries. */
export function AuSurchargeNote({ country, style }: Props) {
  const { textSecondary } = useTheme();
  const isBanned = noSurcharge(country);
  if (!isBanned && !surchargeEndingSoon(country)) return null;
  return (
    <Text style={[styles.note, { color: textSecondary }, style]}>
      {t(isBanned ? 'invoiceWizard.auSurchargeBanned' : 'invoiceWizard.auSurchargeEndingSoon')}
    </Text>
  );
}

const styles = StyleSheet.create({ note: { fontSize: 14, lineHeight: 19 } });
