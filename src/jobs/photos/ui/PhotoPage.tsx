import { Image, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { boldText, dark, Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

interface Props {
  signedUrl?: string | null;
  size: { width: number; height: number };
}

export const PhotoPage = ({ signedUrl, size }: Props) =>
  signedUrl ? (
    <Image source={{ uri: signedUrl }} resizeMode="contain" style={size} />
  ) : (
    <View style={[styles.missing, size]}>
      <Icon name="image-outline" size={48} color={dark.textSecondary} />
      <Text style={styles.title}>{t('alerts.photoCouldntLoad')}</Text>
      <Text style={styles.hint}>{t('alerts.photoCouldntLoadHint')}</Text>
    </View>
  );

const styles = StyleSheet.create({
  missing: {
    alignItems: 'center',
    justifyContent: 'center',
    gap: Spacing.sm,
    padding: Spacing.lg,
  },
  title: { ...boldText(18), color: dark.textPrimary },
  hint: { ...boldText(15), textAlign: 'center', color: dark.textSecondary },
});
