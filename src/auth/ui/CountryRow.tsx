import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Sheet } from '@/app/ui/Sheet';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { getCountryLabel, SUPPORTED_COUNTRIES } from '@/i18n/locale';
import { t } from '@/i18n/messages';

interface Props {
  /** Any country's code: the phone may be in one that we don't offer. */
  country: string;
  onChange: (country: string) => void;
}

export function CountryRow({ country, onChange }: Props) {
  const styles = useThemedStyles(makeStyles);
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <Pressable role="button" onPress={() => setIsOpen(true)} style={styles.row}>
        <Text style={styles.text}>{t('phase9.businessCountry', { country: getCountryLabel(country) })}</Text>
        <Text style={styles.strong}>{t('phase9.changeCountry')}</Text>
      </Pressable>
      <Sheet visible={isOpen} title={t('phase9.selectCountry')} onClose={() => setIsOpen(false)}>
        <View role="radiogroup" aria-label={t('phase9.selectCountry')}>
          {SUPPORTED_COUNTRIES.map(({ code }) => (
            <Pressable
              key={code}
              role="radio"
              aria-checked={code === country}
              onPress={() => {
                onChange(code);
                setIsOpen(false);
              }}
              style={styles.choice}
            >
              <Text style={styles.name}>{getCountryLabel(code)}</Text>
              {code === country ? <Text style={styles.strong}>{t('phase9.selected')}</Text> : null}
            </Pressable>
          ))}
        </View>
      </Sheet>
    </>
  );
}

const makeStyles = (colors: ThemePalette) => {
  const row = { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between' } as const;
  return StyleSheet.create({
    row: {
      ...row,
      gap: Spacing.sm,
      minHeight: 50,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
      borderRadius: Radius.md,
      backgroundColor: colors.bgTertiary,
    },
    text: { flex: 1, fontSize: 16, lineHeight: 22, color: colors.textPrimary },
    strong: { ...boldText(16), color: colors.primary },
    choice: { ...row, minHeight: 52, borderBottomWidth: 1, borderBottomColor: colors.border },
    name: { fontSize: 17, color: colors.textPrimary },
  });
};
