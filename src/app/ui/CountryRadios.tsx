import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from './Icon';
import { Spacing, type ThemePalette, useThemedStyles } from './theme';
import { getCountryLabel, SUPPORTED_COUNTRIES } from '@/i18n/locale';
import type { Country } from '../../../supabase/functions/_shared/country';

interface Props {
  label: string;
  country: string;
  disabled?: boolean;
  onChoose: (country: Country) => void;
}

export function CountryRadios({ label, country, disabled, onChoose }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View role="radiogroup" aria-label={label}>
      {SUPPORTED_COUNTRIES.map(({ code }) => (
        <Pressable
          key={code}
          role="radio"
          aria-checked={code === country}
          disabled={disabled}
          onPress={() => onChoose(code)}
          style={styles.option}
        >
          <Text style={styles.label}>{getCountryLabel(code)}</Text>
          {code === country ? <Icon name="checkmark" size={22} color={styles.mark.color} /> : null}
        </Pressable>
      ))}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    option: {
      minHeight: 50,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'space-between',
      paddingHorizontal: Spacing.md,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
    },
    label: { fontSize: 17, color: colors.textPrimary },
    mark: { color: colors.successText },
  });
