import { StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { boldText, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { successText } from '@/app/ui/tones';
import { t, type TextKey } from '@/i18n/messages';
import type { FeatureStatus } from './capabilities';

const LOOKS: Record<FeatureStatus, { label: TextKey; icon?: IconName }> = {
  active: { label: 'whatCan.active', icon: 'checkmark-circle' },
  setup: { label: 'whatCan.setUp' },
  coming_soon: { label: 'whatCan.comingSoon', icon: 'lock-closed' },
};

/** Whether a feature is in use. */
export function StatusBadge({ status }: { status: FeatureStatus }) {
  const styles = useThemedStyles(makeStyles);
  const { label, icon } = LOOKS[status];
  const { color, backgroundColor } = styles[status];
  return (
    <View style={[styles.badge, { backgroundColor }]}>
      {icon ? <Icon name={icon} size={14} color={color} /> : null}
      <Text style={[styles.label, { color }]}>{t(label)}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    badge: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 4,
      paddingHorizontal: 10,
      paddingVertical: 4,
      borderRadius: 12,
    },
    label: boldText(13),
    active: { color: successText(colors), backgroundColor: colors.successBg },
    setup: { color: colors.warningText, backgroundColor: colors.warningBg },
    coming_soon: { color: colors.textSecondary, backgroundColor: colors.bgSecondary },
  });
