import { ActivityIndicator, Image, Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { pickAndUploadLogo } from '../sections/logo';
import { useExclusiveWork } from './exclusiveWork';
import { useSettingsStore } from './useSettingsStore';

/** The business's name, address and logo. A tap on the logo changes it. */
export function ProfileCard({ onOpen }: { onOpen: () => void }) {
  const { business_name, home_address } = useSettingsStore().settings.profile;
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.card}>
      <LogoButton />
      <Pressable
        role="button"
        onPress={onOpen}
        style={({ pressed }) => [styles.opener, pressed && styles.pressed]}
      >
        <View style={styles.words}>
          <Text numberOfLines={1} style={styles.name}>
            {business_name || t('settings.rowProfile')}
          </Text>
          <Text numberOfLines={1} style={styles.address}>
            {home_address || t('settings.profileSub')}
          </Text>
        </View>
        <Icon name="chevron-forward" size={18} color={styles.name.color} />
      </Pressable>
    </View>
  );
}

function LogoButton() {
  const { logo_url } = useSettingsStore().settings.profile;
  const { isUploadingLogo } = useExclusiveWork();
  const styles = useThemedStyles(makeStyles);
  return (
    <Pressable
      role="button"
      aria-label={t('settings.changeLogo')}
      disabled={isUploadingLogo}
      onPress={() => void pickAndUploadLogo()}
      style={({ pressed }) => [styles.logo, pressed && styles.pressed]}
    >
      {logo_url ? <Image source={{ uri: logo_url }} resizeMode="contain" style={styles.picture} /> : null}
      {!logo_url && isUploadingLogo ? <ActivityIndicator color={styles.address.color} /> : null}
      {logo_url || isUploadingLogo ? null : <Icon name="camera" size={24} color={styles.address.color} />}
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      flexDirection: 'row',
      alignItems: 'stretch',
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    logo: {
      width: 56,
      height: 56,
      margin: 12,
      alignItems: 'center',
      justifyContent: 'center',
      overflow: 'hidden',
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: 28,
      backgroundColor: colors.bgTertiary,
    },
    picture: { width: '100%', height: '100%' },
    opener: { flex: 1, flexDirection: 'row', alignItems: 'center', gap: 12, paddingRight: 14 },
    pressed: { opacity: 0.6 },
    words: { flex: 1, minWidth: 0 },
    name: textStyles(colors).title,
    address: textStyles(colors).hint,
  });
