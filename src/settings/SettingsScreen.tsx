import { StyleSheet, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Spacing } from '@/app/ui/theme';
import { TitledScreen } from '@/app/header/TitledScreen';
import { signOutByHand } from '@/auth/signOut';
import { LanguagePicker } from '@/app/ui/LanguagePicker';
import { t } from '@/i18n/messages';

/** The owner's language and sign-out. */
export const SettingsScreen = () => <PlainSettings source="settings" />;

/** What every member can set for now. */
export function PlainSettings({ source }: { source: string }) {
  return (
    <TitledScreen titleKey="settings.title">
      <View style={styles.content}>
        <LanguagePicker />
        <Button variant="quiet" label={t('quickAdd.signOut')} onPress={() => void signOutByHand(source)} />
      </View>
    </TitledScreen>
  );
}

const styles = StyleSheet.create({
  content: { gap: Spacing.lg, padding: Spacing.md },
});
