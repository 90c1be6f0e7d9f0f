import { useState } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { getCountryLabel } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import type { Country } from '../../../supabase/functions/_shared/country';
import { CountryRadios } from '@/app/ui/CountryRadios';

interface Props {
  country: string;
  onChange: (country: Country) => void;
  disabled?: boolean;
  loading?: boolean;
  error?: string;
  onRetry?: () => void;
}

export function BusinessCountryPicker({ loading, error, onRetry, ...choice }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View>
      <Text style={styles.title}>{t('onboarding.countryLabel')}</Text>
      {loading ? (
        <ActivityIndicator aria-label={t('onboarding.countryLoading')} style={styles.control} />
      ) : error ? (
        <>
          <InlineError message={error} />
          {onRetry ? <LinkButton label={t('onboarding.countryRetry')} onPress={onRetry} /> : null}
        </>
      ) : (
        <Choice {...choice} />
      )}
      <Text style={styles.hint}>{t('onboarding.countryHint')}</Text>
    </View>
  );
}

function Choice({ country, onChange, disabled }: Pick<Props, 'country' | 'onChange' | 'disabled'>) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const [isOpen, setIsOpen] = useState(false);
  const title = t('onboarding.countryLabel');
  const label = getCountryLabel(country);

  function choose(code: Country): void {
    onChange(code);
    setIsOpen(false);
  }
  return (
    <View style={[styles.box, disabled && styles.dimmed]}>
      <Pressable
        role="button"
        aria-label={`${title}: ${label}`}
        aria-expanded={isOpen}
        disabled={disabled}
        onPress={() => setIsOpen(!isOpen)}
        style={styles.control}
      >
        <Text style={styles.label}>{label}</Text>
        <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={22} color={colors.textSecondary} />
      </Pressable>
      {isOpen ? (
        <CountryRadios label={title} country={country} disabled={disabled} onChoose={choose} />
      ) : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: { ...boldText(16), marginBottom: Spacing.xs, color: colors.textPrimary },
    hint: { ...textStyles(colors).hint, marginTop: Spacing.xs },
    box: {
      borderWidth: 1,
      borderColor: colors.borderStrong,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    dimmed: { opacity: 0.5 },
    control: {
      minHeight: 50,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'space-between',
      paddingHorizontal: Spacing.md,
    },
    label: { fontSize: 17, color: colors.textPrimary },
  });
