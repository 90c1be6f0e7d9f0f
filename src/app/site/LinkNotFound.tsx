import { StyleSheet, Text, View } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

export function LinkNotFound() {
  const texts = useTextStyles();
  return (
    <View style={styles.notFound}>
      <Text role="heading" style={texts.heading}>
        {t('clientPage.notFoundTitle')}
      </Text>
      <Text style={[texts.quiet, styles.centered]}>{t('clientPage.notFoundHint')}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  notFound: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: Spacing.sm },
  centered: { textAlign: 'center' },
});
