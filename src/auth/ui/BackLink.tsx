import { Pressable, StyleSheet, Text } from 'react-native';
import { boldText, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

export function BackLink({ onPress }: { onPress: () => void }) {
  const { textPrimary } = useTheme();
  return (
    <Pressable role="button" aria-label={t('common.back')} onPress={onPress} style={styles.place}>
      <Text style={[styles.text, { color: textPrimary }]}>← {t('common.back')}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  place: { minHeight: 44, alignSelf: 'flex-start', justifyContent: 'center', paddingRight: 16 },
  text: boldText(17),
});
