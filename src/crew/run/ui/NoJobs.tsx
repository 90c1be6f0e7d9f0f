import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

export function NoJobs({ isLoading }: { isLoading: boolean }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.notice}>
      <Text style={styles.title}>{t(isLoading ? 'common.loading' : 'crew.noJobsAssigned')}</Text>
      {isLoading ? null : <Text style={styles.text}>{t('crew.checkWithAdmin')}</Text>}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) => {
  const texts = textStyles(colors);
  return StyleSheet.create({
    notice: { alignItems: 'center', gap: Spacing.sm, padding: Spacing.xl },
    title: texts.heading,
    text: { ...texts.quiet, textAlign: 'center' },
  });
};
