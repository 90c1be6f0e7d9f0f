/*
 * Lets a new owner name their business, check its country and go on to Home, with or without the
 * first-job guide. The wizard loads the owner first: null means that the business is set up
 * already and leads straight home, while an owner or a failed load brings up the form. The form
 * keeps its own copy of the values and hands them to setUpBusiness, whose outcome decides whether
 * it leaves or stays with a message. If the chosen country belongs to another region, the
 * finishing buttons give way to joining again there.
 */
import { useCallback, useEffect, useRef, useState } from 'react';
import { StyleSheet, Text, type TextInputInstance, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import type { ScreenProps } from '@/app/navigation/routes';
import { Button } from '@/app/ui/Button';
import { EmailField, Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { LinkButton } from '@/app/ui/LinkButton';
import { Loading } from '@/app/ui/Loading';
import { Logo } from '@/app/ui/Logo';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useIsMounted } from '@/app/ui/useIsMounted';
import { useBusy } from '@/app/ui/useOneAtATime';
import { useLoad } from '@/app/ui/useLoad';
import { signOutByHand } from '@/auth/signOut';
import { getRegion } from '@/core/backend/state';
import { logger } from '@/core/logging/logger';
import { LanguagePicker } from '@/app/ui/LanguagePicker';
import { getCountryLabel } from '@/i18n/locale';
import { t, type TextKey } from '@/i18n/messages';
import {
  type Choice,
  LOG_FIELDS,
  deleteToJoinAgain,
  loadNewOwner,
  type NewOwner,
  keepNameDraft,
  setUpBusiness,
} from './businessSetup';
import { isRelayAddress, usableAddress } from '../../supabase/functions/_shared/emailAddress';
import { regionForCountry } from '../../supabase/functions/_shared/regions';
import { resolveOnboardingCountry } from './country';
import { BusinessCountryPicker } from './ui/BusinessCountryPicker';

/** A new owner names their business here, and gets to work. */
export function OnboardingWizard({ navigation }: ScreenProps<'Onboarding'>) {
  const styles = useThemedStyles(makeStyles);
  const { data: owner, failure, reload } = useLoad(loadNewOwner, []);
  useEffect(() => logger.logEvent('onboarding_step_enter', { ...LOG_FIELDS, step: 0 }), []);

  // Kept stable, because the effect below depends on it and would otherwise reset the navigation
  // again on later renders. Resetting, rather than navigating, leaves no onboarding screen to go
  // back to.
  const goHome = useCallback(
    (startFirstJobGuide: boolean) =>
      navigation.reset({ index: 0, routes: [{ name: 'Home', params: { startFirstJobGuide } }] }),
    [navigation],
  );
  // Compares strictly with null: while loading or after a failure the owner is undefined, and that
  // must not lead home.
  const isSetUpAlready = owner === null;
  useEffect(() => {
    if (isSetUpAlready) goHome(false);
  }, [isSetUpAlready, goHome]);

  return (
    <View style={styles.screen}>
      {owner || failure ? <Form owner={owner} onRetry={reload} onDone={goHome} /> : <Loading />}
    </View>
  );
}

interface Props {
  /** Missing when the owner couldn't be loaded. */
  owner?: NewOwner | null;
  onRetry: () => void;
  /**
   * The flag asks Home to start the first-job guide.
   */
  onDone: (startFirstJobGuide: boolean) => void;
}

/**
 * Without an owner it still renders, with the load error and a Retry button. The fields and the
 * finishing buttons are then off, but signing out stays possible.
 */
function Form({ owner, onRetry, onDone }: Props) {
  const styles = useThemedStyles(makeStyles);
  const insets = useSafeAreaInsets();
  const nameField = useRef<TextInputInstance>(null);
  const emailField = useRef<TextInputInstance>(null);
  // The owner only gives the initial values here and below. An owner that arrives later reaches
  // these states only if the form is mounted anew.
  const [name, setName] = useState(owner?.businessName ?? '');
  const [email, setEmail] = useState('');
  // Without an owner, the country is resolved from the session's region alone.
  const [country, setCountry] = useState(owner?.country ?? resolveOnboardingCountry(null, getRegion()));
  // The country on record when the owner was loaded, apart from the one picked in the form. Both
  // go to setUpBusiness, so that a change made elsewhere isn't mistaken for a pick made here.
  const [storedCountry, setStoredCountry] = useState(owner?.storedCountry ?? null);
  const [errorKey, setErrorKey] = useState<TextKey | null>(owner ? null : 'onboarding.countryLoadError');
  const [choice, setChoice] = useState<Choice>();
  // A ref, because state changes show only in the next render: two quick taps would both still see
  // no choice and both start a setup.
  const isFinishing = useRef(false);
  const isOpen = useIsMounted();

  // Keeps each change as a draft under the user's id, so the name survives closing the app and
  // doesn't turn up for another account.
  function type(text: string): void {
    setName(text);
    setErrorKey(null);
    if (owner) keepNameDraft(owner.userId, text);
  }

  // Checks the fields, runs the setup once and acts on its outcome. A refused field gets the focus
  // along with the message, and nothing is sent.
  async function finish(next: Choice): Promise<void> {
    if (!owner || isFinishing.current) return;
    if (!name.trim()) {
      setErrorKey('onboarding.businessNameRequiredBody');
      nameField.current?.focus();
      return;
    }
    const ownEmail = usableAddress(email);
    if (email.trim() && (!ownEmail || isRelayAddress(ownEmail))) {
      setErrorKey('settings.enterValidEmail');
      emailField.current?.focus();
      return;
    }
    // Set only after the checks, because their early returns would leave it true and block each
    // later tap.
    isFinishing.current = true;
    setChoice(next);
    setErrorKey(null);
    try {
      const outcome = await setUpBusiness(
        { userId: owner.userId, name, email: ownEmail, country, storedCountry },
        next,
      );
      if (outcome.status === 'country_changed') {
        // Takes over the new country on record as well as the shown one, or the next tap would
        // report the same change again. With AU loaded and NZ now on record, the picker moves to
        // New Zealand and the user confirms with another tap.
        setStoredCountry(outcome.storedCountry);
        setCountry(resolveOnboardingCountry(outcome.storedCountry, getRegion()));
        setErrorKey('onboarding.countryChanged');
      } else if (isOpen.current) {
        // Skipped if the screen has closed meanwhile, so that a late answer can't reset the
        // navigation. An outcome other than done still goes home, but without the guide, even if
        // it was asked for.
        onDone(outcome.status === 'done' && next === 'guide');
      }
    } catch {
      // The fields keep their values, so the user can simply tap again.
      logger.logEvent('onboarding_finish_fail', LOG_FIELDS);
      setErrorKey('firstRun.saveError');
    }
    // Reached after success and failure alike, since the catch above doesn't rethrow.
    isFinishing.current = false;
    setChoice(undefined);
  }

  const [isLeaving, whileLeaving] = useBusy();
  // Gives up this account to sign up in the other region. A falsy answer from deleteToJoinAgain
  // sends the user home without the guide; after a truthy one the form does nothing more itself.
  const joinAgain = () =>
    whileLeaving(async () => {
      setErrorKey(null);
      try {
        if (owner && !(await deleteToJoinAgain(owner, country))) onDone(false);
      } catch {
        setErrorKey('firstRun.joinAgainError');
      }
    });

  // Locks the fields, the country and the finishing buttons together, so the values can't change
  // while they are being sent.
  const isOff = !owner || !!choice || isLeaving;
  // Compares regions, not countries: New Zealand belongs to region AU, so an AU session can pick
  // it and finish here, while Australia picked in a UK session means joining again.
  const isElsewhere = regionForCountry(country) !== getRegion();
  const padding = { paddingTop: insets.top + Spacing.sm, paddingBottom: insets.bottom + Spacing.md };
  return (
    <KeyboardSafeScrollView contentContainerStyle={[styles.page, padding]}>
      <View style={styles.top}>
        <LanguagePicker compact />
        <View role="img" aria-label={t('firstRun.welcome')} accessible>
          <Logo markOnly size={48} />
        </View>
      </View>
      <View>
        <Text role="heading" style={styles.title}>
          {t('firstRun.welcome')}
        </Text>
        <Text style={styles.hint}>{t('firstRun.welcomeBody')}</Text>
      </View>

      <View>
        <Text style={styles.label}>{t('firstRun.businessName')}</Text>
        <Field
          ref={nameField}
          label={t('firstRun.businessName')}
          placeholder={t('firstRun.businessPlaceholder')}
          maxLength={120}
          autoCapitalize="words"
          returnKeyType="done"
          editable={!isOff}
          value={name}
          onChangeText={type}
        />
        <Text style={styles.hint}>{t('firstRun.nameHint')}</Text>
      </View>
      {owner?.isEmailHidden ? (
        <View>
          <Text style={styles.label}>{t('auth.businessEmail')}</Text>
          <EmailField
            ref={emailField}
            label={t('auth.businessEmail')}
            placeholder="name@example.com"
            editable={!isOff}
            value={email}
            onChangeText={(text) => {
              // Unlike the name, the email isn't kept as a draft and starts empty on each mount.
              setEmail(text);
              setErrorKey(null);
            }}
          />
          <Text style={styles.hint}>{t('firstRun.emailHint')}</Text>
        </View>
      ) : null}
      <BusinessCountryPicker country={country} onChange={setCountry} disabled={isOff} />
      <InlineError variant="banner" message={errorKey && t(errorKey)} />
      {owner ? null : <Button label={t('common.retry')} onPress={onRetry} />}

      {isElsewhere ? (
        <View style={styles.choices}>
          <Text style={styles.text}>{t('firstRun.otherRegion', { country: getCountryLabel(country) })}</Text>
          <Button
            label={t('firstRun.joinAgain', { country: getCountryLabel(country) })}
            disabled={isOff}
            busy={isLeaving}
            onPress={joinAgain}
          />
        </View>
      ) : (
        <View style={styles.choices}>
          <Text style={styles.text}>{t('firstRun.tourOrJump')}</Text>
          <Button
            label={t('firstRun.showMeAround')}
            disabled={isOff}
            busy={choice === 'guide'}
            onPress={() => finish('guide')}
          />
          <Button
            variant="quiet"
            label={t('firstRun.letMeIn')}
            disabled={isOff}
            busy={choice === 'skip'}
            onPress={() => finish('skip')}
          />
          <Text style={styles.hint}>{t('firstRun.guideOptional')}</Text>
        </View>
      )}
      <View style={styles.account}>
        {owner?.email ? (
          <Text style={styles.hint}>{t('firstRun.signedInAs', { email: owner.email })}</Text>
        ) : null}
        <LinkButton
          label={t('firstRun.notYouSignOut')}
          disabled={!!choice || isLeaving}
          onPress={() => signOutByHand('onboarding')}
        />
      </View>
    </KeyboardSafeScrollView>
  );
}

/**
 * The reversed row puts the logo ahead of the language picker, which comes first in the tree. The
 * account's automatic top margin pushes it to the bottom, which works because the page grows to
 * fill the screen.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCard },
    // Compact, so that the fields, the buttons and errors fit above the keyboard.
    page: { flexGrow: 1, gap: Spacing.md, paddingHorizontal: Spacing.lg },
    top: { flexDirection: 'row-reverse', alignItems: 'center', justifyContent: 'space-between' },
    title: { ...boldText(24), color: colors.textPrimary },
    label: { ...boldText(16), marginBottom: Spacing.xs, color: colors.textPrimary },
    hint: { ...textStyles(colors).hint, marginTop: Spacing.xs },
    text: { fontSize: 16, lineHeight: 22, color: colors.textPrimary },
    choices: { gap: Spacing.sm },
    account: { marginTop: 'auto' },
  });
