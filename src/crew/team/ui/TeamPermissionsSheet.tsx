import { StyleSheet, Text, View } from 'react-native';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { BusinessMember } from '../teamData';

interface Props {
  /** The sheet is open while this is set. */
  member?: BusinessMember | null;
  onClose: () => void;
}

/** Says that there is no way yet to limit what an office member sees. */
export function TeamPermissionsSheet({ member, onClose }: Props) {
  const texts = useTextStyles();
  return (
    <Sheet visible={!!member} title={t('phase8.whatCanSee')} onClose={onClose}>
      <View style={styles.body}>
        <Text style={texts.label}>{member?.display_name}</Text>
        <Text style={texts.body}>{t('phase8.privacyPending')}</Text>
      </View>
    </Sheet>
  );
}

const styles = StyleSheet.create({ body: { gap: Spacing.sm } });
