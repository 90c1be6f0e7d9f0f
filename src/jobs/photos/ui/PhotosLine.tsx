import { StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { boldText, Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

interface Props {
  icon: IconName;
  text: string;
  color: string;
  onRetry?: () => void;
}

export const PhotosLine = ({ icon, text, color, onRetry }: Props) => (
  <View style={styles.line}>
    <Icon name={icon} size={20} color={color} />
    <Text style={[styles.text, { color }]}>{text}</Text>
    {onRetry ? <LinkButton label={t('common.retry')} onPress={onRetry} /> : null}
  </View>
);

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  text: { flex: 1, ...boldText(15) },
});
