import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

const STEP_KEYS = ['seasonals.emptyStep1', 'seasonals.emptyStep2', 'seasonals.emptyStep3'] as const;

/** Explains seasons to a business that has none yet. */
export function SeasonsIntro() {
  const styles = useThemedStyles(makeStyles);
  return (
    <ScrollView contentContainerStyle={styles.content}>
      <Icon name="sunny-outline" size={48} color={styles.sun.color} />
      <Text role="heading" style={styles.title}>
        {t('seasonals.emptyTitle')}
      </Text>
      <Text style={styles.body}>{t('seasonals.emptyBody')}</Text>
      {STEP_KEYS.map((key, i) => (
        <View key={key} style={styles.step}>
          <View style={styles.dot}>
            <Text style={styles.number}>{i + 1}</Text>
          </View>
          <Text style={styles.stepText}>{t(key)}</Text>
        </View>
      ))}
    </ScrollView>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    content: {
      flexGrow: 1,
      alignItems: 'center',
      justifyContent: 'center',
      gap: Spacing.md,
      padding: Spacing.lg,
    },
    sun: { color: colors.warning },
    title: { ...textStyles(colors).heading, textAlign: 'center' },
    body: { ...textStyles(colors).quiet, textAlign: 'center' },
    step: { alignSelf: 'stretch', flexDirection: 'row', alignItems: 'center', gap: 12 },
    dot: {
      width: 28,
      height: 28,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: 14,
      backgroundColor: colors.textPrimary,
    },
    number: { ...boldText(15), color: colors.bgCard },
    stepText: { ...textStyles(colors).body, flex: 1 },
  });
