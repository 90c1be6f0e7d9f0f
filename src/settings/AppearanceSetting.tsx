import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { useTextStyles } from '@/app/ui/textStyles';
import { DARK_THEME_ENABLED, type ThemePreference, useTheme, useThemePreference } from '@/app/ui/theme';
import { t, type TextKey } from '@/i18n/messages';
import { SettingsGroup } from '@/app/ui/SettingsGroup';

export const THEME_KEYS: Record<ThemePreference, TextKey> = {
  system: 'phase10.system',
  light: 'phase10.light',
  dark: 'phase10.dark',
};

const OFFERED: ThemePreference[] = DARK_THEME_ENABLED ? ['system', 'light', 'dark'] : ['light'];

export function AppearanceSetting() {
  const { preference, setPreference } = useThemePreference();
  const texts = useTextStyles();
  const { primary, textSecondary } = useTheme();
  return (
    <SettingsGroup padded title={t('phase10.appearance')}>
      <View role="radiogroup" aria-label={t('phase10.appearance')}>
        {OFFERED.map((option) => {
          const isChosen = option === preference;
          return (
            <Pressable
              key={option}
              role="radio"
              aria-checked={isChosen}
              onPress={() => setPreference(option)}
              style={styles.option}
            >
              <Text style={[texts.label, styles.fill, isChosen && { color: primary }]}>
                {t(THEME_KEYS[option])}
              </Text>
              <Icon
                name={isChosen ? 'radio-button-on' : 'radio-button-off'}
                size={22}
                color={isChosen ? primary : textSecondary}
              />
            </Pressable>
          );
        })}
      </View>
      {DARK_THEME_ENABLED ? null : <Text style={texts.hint}>{t('phaseB3.darkUnavailable')}</Text>}
    </SettingsGroup>
  );
}

const styles = StyleSheet.create({
  option: { minHeight: 48, flexDirection: 'row', alignItems: 'center' },
  fill: { flex: 1 },
});
