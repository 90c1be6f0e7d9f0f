import { StyleSheet, Text } from 'react-native';
import { renewSession } from '@/app/sessionData';
import { signOutByHand } from '@/auth/signOut';
import { t } from '@/i18n/messages';
import { useRefetchOnAppWake } from '@/app/appWake';
import { PlainButton, PlainScreen } from './Startup';
import { Icon } from '@/app/ui/Icon';
import { boldText, lightText, useTheme } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { hasUnsent } from '@/settings/askToSignOut';

/** The only screen for a member who was deactivated. */
export function DeactivatedNotice() {
  // The owner may have reactivated the member.
  useRefetchOnAppWake(renewSession, () => {});
  const { data: hasWaitingWork } = useLoad(hasUnsent, []);
  return (
    <PlainScreen>
      <Icon name="lock-closed-outline" size={60} color={useTheme().border} />
      <Text role="heading" style={styles.title}>
        {t('auth.accountDeactivated')}
      </Text>
      <Text style={styles.body}>{t('auth.accountDeactivatedBody')}</Text>
      {hasWaitingWork && <Text style={styles.body}>{t('settings.signOutUnsent')}</Text>}
      <PlainButton
        hasFonts
        label={t('quickAdd.signOut')}
        onPress={() => void signOutByHand('deactivated_screen')}
      />
    </PlainScreen>
  );
}

const styles = StyleSheet.create({
  title: { ...boldText(22), textAlign: 'center', color: 'black' },
  body: { ...lightText(15), textAlign: 'center', color: '#444' },
});
