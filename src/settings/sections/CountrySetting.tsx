import { useRef, useState } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { getRegion } from '@/core/backend/state';
import { setCachedCountry } from '@/core/identity';
import { messageOf } from '@/core/net';
import { getCountryLabel } from '@/i18n/locale';
import { t, type TextKey } from '@/i18n/messages';
import { CountryRadios } from '@/app/ui/CountryRadios';
import { regionForCountry } from '../../../supabase/functions/_shared/regions';
import { settingsStore } from '../screen/store';
import type { ProfileForm, SettingsStore } from '../types';
import { saveCountry } from './profileData';

interface Props {
  country: string;
  setProfile: SettingsStore['editProfile'];
}

type Rates = Pick<ProfileForm, 'custom_tax_rate' | 'secondary_tax_label' | 'secondary_tax_rate'>;

/** A change is saved at once. */
export function CountrySetting({ country, setProfile }: Props) {
  const styles = useThemedStyles(makeStyles);
  const [isOpen, setIsOpen] = useState(false);
  const [errorKey, setErrorKey] = useState<TextKey | null>(null);
  const [isSaving, whileSaving] = useBusy();
  const ratesOf = useRef<Record<string, Rates>>({});

  async function changeCountry(code: string): Promise<void> {
    if (code === country) return;
    if (regionForCountry(code) !== getRegion()) {
      // The account can't move to another region, which has a backend of its own.
      setErrorKey('settings.countryChangeRequiresSupport');
      return setIsOpen(false);
    }
    setErrorKey(null);
    try {
      await saveCountry(code);
      const { custom_tax_rate, secondary_tax_label, secondary_tax_rate } = settingsStore().get().profile;
      ratesOf.current[country] = { custom_tax_rate, secondary_tax_label, secondary_tax_rate };
      // The old country's tax rates don't apply any more.
      const none = { custom_tax_rate: null, secondary_tax_label: null, secondary_tax_rate: null };
      settingsStore().noteSaved({
        country: code,
        ...none,
        ...(code === 'GB' && { default_pass_fees: false }),
      });
      // Brings back the rates of a country that the owner had left by mistake. `setProfile` counts as an edit, so "All
      // changes saved" appears.
      setProfile((old) => ({ ...old, ...ratesOf.current[code], country: code }));
      setCachedCountry(code);
    } catch (failure) {
      setErrorKey(errorKeyOf(failure));
      // Perhaps only the answer got lost: the owner must see which country is stored.
      void settingsStore().fetchInitialData();
    }
    setIsOpen(false);
  }

  return (
    <View>
      <View style={styles.box}>
        <Pressable
          role="button"
          aria-expanded={isOpen}
          onPress={() => setIsOpen(!isOpen)}
          style={({ pressed }) => [styles.toggle, pressed && styles.pressed]}
        >
          <Text style={styles.value}>
            {t('settings.businessCountryValue', { country: getCountryLabel(country) })}
          </Text>
          <Icon name={isOpen ? 'chevron-up' : 'chevron-down'} size={20} color={styles.hint.color} />
        </Pressable>
        {isOpen ? (
          <>
            <View style={styles.words}>
              <Text style={styles.label}>{t('settings.country')}</Text>
              <Text style={styles.hint}>{t('settings.countryChangeHint')}</Text>
            </View>
            <CountryRadios
              label={t('settings.country')}
              country={country}
              disabled={isSaving}
              onChoose={(code) => void whileSaving(() => changeCountry(code))}
            />
            {isSaving ? (
              <ActivityIndicator aria-label={t('settings.countrySaving')} style={styles.spinner} />
            ) : null}
          </>
        ) : null}
      </View>
      <InlineError message={errorKey && t(errorKey)} />
    </View>
  );
}

function errorKeyOf(failure: unknown): TextKey {
  const message = messageOf(failure);
  if (message.includes('country_change_requires_support')) return 'settings.countryChangeRequiresSupport';
  if (/admin_required|owner_required/.test(message)) return 'settings.countryOwnerRequired';
  return 'settings.countrySaveError';
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    box: { borderWidth: 1, borderColor: colors.borderStrong, borderRadius: Radius.md },
    toggle: {
      minHeight: 52,
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
    },
    pressed: { opacity: 0.5 },
    value: { ...textStyles(colors).body, flex: 1 },
    words: { gap: 2, paddingHorizontal: Spacing.md, paddingBottom: Spacing.sm },
    spinner: { minHeight: 48 },
    label: textStyles(colors).label,
    hint: textStyles(colors).hint,
  });
