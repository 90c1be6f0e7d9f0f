import { StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { boldText, Colors, Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

export const MoveBanner = ({ name, onCancel }: { name: string; onCancel: () => void }) => (
  <View style={styles.banner}>
    <Text role="alert" numberOfLines={2} style={styles.prompt}>
      {t('calendar.moveSlotPrompt', { name })}
    </Text>
    <LinkButton label={t('common.cancel')} onPress={onCancel} />
  </View>
);

const styles = StyleSheet.create({
  banner: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.md,
    paddingHorizontal: 12,
    backgroundColor: Colors.infoBg,
  },
  prompt: { flex: 1, ...boldText(15), color: Colors.primaryDark },
});
