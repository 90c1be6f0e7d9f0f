import { ScrollView, StyleSheet } from 'react-native';
import { Button } from '@/app/ui/Button';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { TitledScreen } from '@/app/header/TitledScreen';
import { signOutByHand } from '@/auth/signOut';
import { LanguagePicker } from '@/app/ui/LanguagePicker';
import { t } from '@/i18n/messages';
import { SERVER_SMS_ENABLED, serverSmsAvailableHere } from '@/messaging/serverSms';
import { EmailSenderRow } from '@/messaging/settings/EmailSenderRow';
import { ServerSmsSection } from '@/messaging/settings/ServerSmsSection';
import { TeamRow } from './TeamRow';
import { AutoTimerSection } from './timer/AutoTimerSection';
import { SettingsGroup } from './ui/SettingsGroup';
import { UpNextSection } from './UpNextSection';

/** The owner's: language, team, sign-out, this phone's job timer and notices, and messages to clients. */
export function SettingsScreen() {
  const styles = useThemedStyles(makeStyles);
  return (
    <TitledScreen titleKey="settings.title">
      <ScrollView contentContainerStyle={styles.list}>
        <LanguagePicker />
        <SettingsGroup>
          <TeamRow />
        </SettingsGroup>
        {/* Above what grows while it loads: a tap on it would land on a neighbour. */}
        <Button
          variant="quiet"
          label={t('quickAdd.signOut')}
          onPress={() => void signOutByHand('settings')}
        />
        <AutoTimerSection />
        <UpNextSection />
        {SERVER_SMS_ENABLED ? <ServerSmsSection enabled={serverSmsAvailableHere()} /> : null}
        <EmailSenderRow rowStyle={styles.row} textStyle={styles.title} />
      </ScrollView>
    </TitledScreen>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    list: { gap: Spacing.lg, padding: Spacing.md },
    row: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: Spacing.md,
      padding: Spacing.md,
      borderRadius: Radius.md,
      backgroundColor: colors.bgCard,
    },
    title: textStyles(colors).label,
  });
