import type { Session } from '@supabase/supabase-js';
import { useEffect, useState } from 'react';
import { StyleSheet, Text, TextInput } from 'react-native';
import type { ScreenProps } from '@/app/navigation/routes';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { adoptRegionalSession, buildRegionalClient } from '@/core/backend/client';
import { getAuthRegionCandidates } from '@/core/backend/resolver';
import { RegionUnavailableError } from '@/core/backend/state';
import { isOfflineFailure, withTimeout } from '@/core/net';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { getDeviceLocales } from '@/platform/locale';
import { storage } from '@/platform/storage';

const LAST_EMAIL_KEY = 'last_admin_email';

/** Signs in with an e-mail address and a password. */
export function AuthScreen({ route }: ScreenProps<'Auth'>) {
  useLanguage();
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const [email, setEmail] = useState(route.params?.email ?? '');
  const [password, setPassword] = useState('');
  const [isBusy, setIsBusy] = useState(false);
  const [failure, setFailure] = useState('');

  useEffect(() => {
    storage.get(LAST_EMAIL_KEY).then(
      (last) => setEmail((typed) => typed || last || ''),
      () => {},
    );
  }, []);

  async function submit(): Promise<void> {
    if (isBusy) return;
    setFailure('');
    if (!email.trim() || !password) {
      setFailure(t('auth.fillAll'));
      return;
    }
    setIsBusy(true);
    try {
      await signIn(email.trim(), password); // the root leads on from here
    } catch (error) {
      setFailure(wordsFor(error as Error));
      setIsBusy(false);
    }
  }

  const field = { style: styles.field, placeholderTextColor: colors.textSecondary };
  return (
    <KeyboardSafeScrollView style={styles.screen} contentContainerStyle={styles.form}>
      <Text role="heading" style={styles.title}>
        {t('auth.appName')}
      </Text>
      <Text style={styles.intro}>{t('auth.manageBusiness')}</Text>
      <InlineError variant="banner" message={failure} />
      <TextInput
        {...field}
        aria-label={t('auth.emailAddress')}
        placeholder={t('auth.emailAddress')}
        autoComplete="email"
        autoCapitalize="none"
        autoCorrect={false}
        inputMode="email"
        value={email}
        onChangeText={setEmail}
      />
      <TextInput
        {...field}
        aria-label={t('auth.password')}
        placeholder={t('auth.password')}
        autoComplete="current-password"
        secureTextEntry
        value={password}
        onChangeText={setPassword}
        onSubmitEditing={submit}
      />
      <Button label={isBusy ? t('common.loading') : t('auth.logIn')} disabled={isBusy} onPress={submit} />
    </KeyboardSafeScrollView>
  );
}

const WRONG_PASSWORD = /invalid login credentials/i;

/** Signs in where the account lives. */
async function signIn(email: string, password: string): Promise<void> {
  const { configs } = await getAuthRegionCandidates(email, getDeviceLocales()[0]?.regionCode);
  let failure: Error = new RegionUnavailableError();
  for (const config of configs) {
    const attempt = buildRegionalClient(config).auth.signInWithPassword({ email, password });
    const { data, error } = await withTimeout<{
      data: { session: Session | null };
      error: Error | null;
    }>(attempt, 15_000);
    if (data.session) {
      await adoptRegionalSession(config, data.session);
      await storage.set(LAST_EMAIL_KEY, email).catch(() => {});
      return;
    }
    failure = error ?? failure;
    if (!WRONG_PASSWORD.test(failure.message)) break;
  }
  throw failure;
}

function wordsFor(error: Error): string {
  if (error instanceof RegionUnavailableError) return t('auth.regionalServerUnavailable');
  if (WRONG_PASSWORD.test(error.message)) return t('auth.incorrectCredentials');
  return isOfflineFailure(error) ? t('auth.connectionBody') : error.message;
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { backgroundColor: colors.bgCard },
    form: { flexGrow: 1, justifyContent: 'center', gap: Spacing.md, padding: Spacing.lg },
    title: { ...boldText(36), textAlign: 'center', color: colors.textPrimary },
    intro: { fontSize: 16, textAlign: 'center', color: colors.textSecondary },
    field: {
      minHeight: 48,
      paddingHorizontal: Spacing.md,
      borderWidth: 1,
      borderColor: colors.borderStrong,
      borderRadius: Radius.md,
      fontSize: 16,
      color: colors.textPrimary,
    },
  });
