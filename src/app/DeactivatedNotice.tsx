import { Pressable, StyleSheet, Text, View } from 'react-native';
import { signOutByHand } from '@/auth/signOut';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { Icon } from './ui/Icon';
import { boldText, lightText, Spacing, useTheme } from './ui/theme';

/** All that a member sees who was switched off. */
export function DeactivatedNotice() {
  useLanguage();
  return (
    <View style={styles.screen}>
      <Icon name="lock-closed-outline" size={60} color={useTheme().border} />
      <Text role="heading" style={styles.title}>
        {t('auth.accountDeactivated')}
      </Text>
      <Text style={styles.body}>{t('auth.accountDeactivatedBody')}</Text>
      <Pressable
        role="button"
        onPress={() => void signOutByHand('deactivated_screen')}
        style={({ pressed }) => [styles.button, pressed && styles.pressed]}
      >
        <Text style={styles.label}>{t('quickAdd.signOut')}</Text>
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: Spacing.md,
    padding: Spacing.xl,
    backgroundColor: 'white',
  },
  title: { ...boldText(22), textAlign: 'center', color: 'black' },
  body: { ...lightText(15), textAlign: 'center', color: '#666' },
  button: {
    minHeight: 48,
    justifyContent: 'center',
    marginTop: Spacing.md,
    paddingHorizontal: Spacing.xl,
    borderRadius: 999,
    backgroundColor: 'black',
  },
  pressed: { opacity: 0.7 },
  label: { ...boldText(16), color: 'white' },
});
