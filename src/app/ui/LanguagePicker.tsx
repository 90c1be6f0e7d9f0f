import { Pressable, StyleSheet, Text, View } from 'react-native';
import { boldText, Radius, Spacing, useThemedStyles, type ThemePalette } from './theme';
import { setLanguage, useLanguage } from '@/i18n/language';
import { t, type Language, type TextKey } from '@/i18n/messages';

interface Props {
  /** Shows only the buttons, for the corner of a screen. */
  compact?: boolean;
}

const CHOICES: { language: Language; label: TextKey }[] = [
  { language: 'en', label: 'settings.english' },
  { language: 'es', label: 'settings.spanish' },
];

export function LanguagePicker({ compact = false }: Props) {
  const current = useLanguage();
  const styles = useThemedStyles(makeStyles);

  const choice = (
    <View
      role="radiogroup"
      aria-label={t('settings.language')}
      style={[styles.track, compact && styles.corner]}
    >
      {CHOICES.map(({ language, label }) => {
        const isCurrent = language === current;
        return (
          <Pressable
            key={language}
            role="radio"
            aria-checked={isCurrent}
            onPress={() => !isCurrent && setLanguage(language)}
            style={[styles.segment, isCurrent && styles.chosen]}
          >
            <Text style={[styles.label, isCurrent && styles.chosenLabel]}>{t(label)}</Text>
          </Pressable>
        );
      })}
    </View>
  );
  if (compact) return choice;
  return (
    <View>
      <Text style={styles.title}>{t('settings.language')}</Text>
      <Text style={styles.subtitle}>{t('settings.languageSub')}</Text>
      {choice}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: { ...boldText(17), color: colors.textPrimary },
    subtitle: { fontSize: 15, lineHeight: 20, color: colors.textSecondary },
    track: {
      flexDirection: 'row',
      marginTop: Spacing.md,
      padding: Spacing.xs,
      borderRadius: Radius.md,
      backgroundColor: colors.bgSecondary,
    },
    corner: { alignSelf: 'flex-end', minWidth: 200, marginTop: 0 },
    segment: {
      flex: 1,
      minHeight: 44,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: Radius.sm,
    },
    chosen: { backgroundColor: colors.textPrimary },
    label: { ...boldText(16), color: colors.textSecondary },
    chosenLabel: { color: colors.bgCard },
  });
