import { useState } from 'react';
import { ActivityIndicator, Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { InlineError } from '@/app/ui/InlineError';
import { boldText, Colors, Radius, Spacing } from '@/app/ui/theme';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { externalPage } from '@/platform/externalPage';
import { saveReferralCode } from './accountData';
import { keepChosenCountry } from './chosenCountry';
import { type OAuthProvider, signInWithOAuthProvider } from './oauth';
import { oauthSteps } from './oauthSteps';

const PROVIDERS = [
  {
    provider: 'google',
    labelKey: 'auth.continueGoogle',
    icon: 'logo-google',
    ink: Colors.textPrimary,
    paper: Colors.white,
  },
  {
    provider: 'apple',
    labelKey: 'auth.continueApple',
    icon: 'logo-apple',
    ink: Colors.white,
    paper: Colors.black,
  },
] as const;

interface Props {
  disabled?: boolean;
  onBusyChange?: (isBusy: boolean) => void;
  /** The new business's country, if the user was asked for it. */
  country?: string;
  referralCode?: string;
}

/** Signs in, or up, with an account of Google or Apple. The root then shows the next screen. */
export function OAuthButtons({ disabled, onBusyChange, country, referralCode = '' }: Props) {
  const [running, setRunning] = useState<OAuthProvider>();
  const [failure, setFailure] = useState('');
  const isOff = disabled || running !== undefined;

  async function run(provider: OAuthProvider): Promise<void> {
    setFailure('');
    setRunning(provider);
    onBusyChange?.(true);
    logger.logEvent('login_attempt', { method: provider });
    keepChosenCountry(country);
    externalPage.prepare();
    const result = await signInWithOAuthProvider(provider, oauthSteps(country));
    externalPage.close();
    if (result.kind === 'signed_in') {
      const { region, isNew } = result;
      logger.logEvent('login_success', { method: provider, region, new_account: isNew });
      if (isNew) await saveReferralCode(referralCode.trim());
    } else if (result.kind === 'failed') {
      logger.logEvent('login_fail', { method: provider, reason: result.reason });
      setFailure(t(result.reason === 'not_stored' ? 'auth.notStored' : 'auth.oauthFailed'));
    }
    setRunning(undefined);
    onBusyChange?.(false);
  }

  return (
    <View style={styles.block}>
      <View style={styles.divider}>
        <View style={styles.line} />
        <Text style={styles.or}>{t('auth.orContinueWith')}</Text>
        <View style={styles.line} />
      </View>
      <InlineError variant="banner" message={failure} />
      {PROVIDERS.map(({ provider, labelKey, icon, ink, paper }) => (
        <Pressable
          key={provider}
          role="button"
          aria-label={t(labelKey)}
          aria-busy={running === provider}
          disabled={isOff}
          onPress={() => void run(provider)}
          style={({ pressed }) => [
            styles.button,
            { backgroundColor: paper },
            (pressed || isOff) && styles.dimmed,
          ]}
        >
          {running === provider ? (
            <ActivityIndicator color={ink} />
          ) : (
            <>
              <Icon name={icon} size={20} color={ink} />
              <Text style={[styles.label, { color: ink }]}>{t(labelKey)}</Text>
            </>
          )}
        </Pressable>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  block: { gap: 12 },
  divider: { flexDirection: 'row', alignItems: 'center', gap: Spacing.md, marginVertical: Spacing.xs },
  line: { flex: 1, height: 1, backgroundColor: Colors.border },
  or: { fontSize: 15, color: Colors.textSecondary },
  button: {
    minHeight: 50,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    paddingHorizontal: Spacing.md,
    borderWidth: 1,
    borderColor: Colors.borderStrong,
    borderRadius: Radius.md,
  },
  dimmed: { opacity: 0.5 },
  label: boldText(17),
});
