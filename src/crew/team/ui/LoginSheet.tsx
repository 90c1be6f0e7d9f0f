/*
 * Shows the business email, username and password with which a member signs in, and shares them as
 * one text. It draws on sheets.login, which carries a password only when the caller has one at
 * hand. Where the email or password is missing, a translated phrase takes its place, so neither
 * the card nor the shared text has a gap.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Sheet } from '@/app/ui/Sheet';
import { textStyles } from '@/app/ui/textStyles';
import { Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { toast } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { shareText } from '@/platform/share';
import type { LoginDetails, Sheets } from '../useSheets';

interface Props {
  sheets: Sheets;
  ownerEmail: string;
}

/** What a member needs to sign in, for the owner to hand over. */
export function LoginSheet({ sheets, ownerEmail }: Props) {
  const { login } = sheets;
  // A password means the account was just added, so the title says it is ready. Without one, the
  // title only says whose login this is.
  const title = login?.password ? 'team.readyTitle' : 'team.loginTitleFor';
  return (
    <Sheet
      closeButton
      visible={sheets.sheet === 'login'}
      title={t(title, { name: login?.name ?? '' })}
      onClose={sheets.close}
    >
      {login ? <Details login={login} ownerEmail={ownerEmail} /> : null}
    </Sheet>
  );
}

function Details({ login: { name, password }, ownerEmail }: { login: LoginDetails; ownerEmail: string }) {
  const styles = useThemedStyles(makeStyles);
  // An empty string counts as missing here, because || is used rather than ??. The labels also
  // serve as React keys below, so they must differ from each other in every language.
  const rows = [
    [t('auth.businessEmail'), ownerEmail || t('team.yourLoginEmailFallback')],
    [t('team.username'), name],
    [t('auth.password'), password || t('team.useResetPasswordFallback')],
  ] as const;

  // Builds the text from the raw values rather than from the rows, since the missing parts have
  // their own wording in a message that is read outside the app.
  async function share(): Promise<void> {
    const recipe = t('team.loginRecipe', {
      email: ownerEmail || t('team.recipeEmailFallback'),
      name,
      password: password || t('team.recipePasswordFallback'),
    });
    // If sharing fails, the details can still be copied from the screen.
    const outcome = await shareText(recipe).catch(() => 'dismissed');
    // Only copying needs a toast, as nothing else on the screen would show that it happened. A
    // failure counts as 'dismissed' and so passes quietly.
    if (outcome === 'copied') toast(t('common.copied'));
  }
  return (
    <View style={styles.body}>
      <Text style={styles.text}>{t('team.loginOnTeamTab')}</Text>
      <View style={styles.card}>
        {rows.map(([label, value]) => (
          <View key={label}>
            <Text style={styles.hint}>{label}</Text>
            <Text selectable style={styles.value}>
              {value}
            </Text>
          </View>
        ))}
      </View>
      <Button label={t('team.shareLoginDetails')} onPress={() => void share()} />
      <Text style={styles.hint}>{t('team.canChangePasswordHint')}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    body: { gap: Spacing.md },
    text: textStyles(colors).body,
    hint: textStyles(colors).hint,
    value: textStyles(colors).label,
    card: {
      gap: Spacing.sm + Spacing.xs,
      padding: Spacing.md,
      borderRadius: Radius.md,
      backgroundColor: colors.bgTertiary,
    },
  });
