import { useRef, useState } from 'react';
import type { ScreenProps } from '@/app/navigation/routes';
import { Button } from '@/app/ui/Button';
import { NotStoredError } from '@/core/backend/state';
import { chooseDialog, toastError, toastSuccess } from '@/core/dialogs';
import { suggestEmailCorrection } from '@/app/ui/emailCorrection';
import { EmailSuggestion } from '@/app/ui/EmailSuggestion';
import { EmailField, Field, NewPasswordField } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import type { ScrollHandle } from '@/app/ui/KeyboardSafeScrollView';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { OAuthButtons } from './OAuthButtons';
import { getDeviceCountry } from './oauthSteps';
import { keepEmail } from './keptEmails';
import { MIN_PASSWORD_LENGTH, resendConfirmation, signUp } from './signUp';
import { AuthPage } from './ui/AuthPage';
import { BackLink } from './ui/BackLink';
import { CountryRow } from './ui/CountryRow';
import { Intro } from './ui/Intro';
import { TermsLine } from './ui/TermsLine';
import { useRunningActions } from './ui/useRunningActions';
import { useForm } from './ui/useForm';

/** Makes an account for the owner of a business. */
export function SignUpScreen({ navigation, route: { params } }: ScreenProps<'SignUp'>) {
  const form = useForm({ email: params?.email ?? '', password: '', referralCode: '' });
  const [country, setCountry] = useState(() => params?.country ?? getDeviceCountry());
  const [isPasswordShown, setIsPasswordShown] = useState(false);
  const [isSuggestionShown, setIsSuggestionShown] = useState(false);
  /** The address that was refused for a likely typo. If the user submits it again, it is accepted. */
  const [questionedEmail, setQuestionedEmail] = useState('');
  const [isOAuthBusy, setIsOAuthBusy] = useState(false);
  const { isBusy, run } = useRunningActions();
  const page = useRef<ScrollHandle>(null);

  const { password, referralCode } = form.fields;
  const email = form.fields.email.trim();
  const suggestion = suggestEmailCorrection(email);

  async function submit(): Promise<void> {
    if (isBusy || isOAuthBusy) return;
    form.setFailure(null);
    const problem = findProblem();
    if (problem) {
      // On small phones, the button is so far down that the mistake would be out of sight.
      page.current?.scrollTo({ y: 0, animated: true });
      logger.logEvent('signup_validation_block', { reason: problem });
      return;
    }
    try {
      const outcome = await run(() => signUp({ email, password, country, referralCode }));
      if (outcome === 'account_exists') await sendToLogIn();
      else if (outcome === 'confirm_email') await askToConfirm(t('auth.confirmEmail'));
      else if (outcome === 'confirm_earlier') await askToConfirm(t('auth.confirmEarlier'));
      else if (outcome !== 'signed_in') toastError(`${t('auth.signUpFailed')}: ${outcome.refusal}`);
    } catch (failure) {
      if (failure instanceof NotStoredError) toastError(t('auth.notStored'));
      else toastError(`${t('auth.connectionIssue')}: ${t('auth.connectionBody')}`);
    }
  }

  /** Shows the form's first mistake, and returns its name for the log. */
  function findProblem(): string | null {
    if (!email || !password) {
      form.setFailure(t('auth.fillAll'));
      return 'missing_fields';
    }
    if (password.length < MIN_PASSWORD_LENGTH) {
      form.setFailure(t('auth.passwordTooShortBody'));
      return 'password_too_short';
    }
    if (!suggestion || questionedEmail === email) return null;
    setIsSuggestionShown(true);
    setQuestionedEmail(email);
    return 'email_domain_typo';
  }

  function acceptSuggestion(): void {
    logger.logEvent('email_typo_suggestion_accepted', { surface: 'signup' });
    form.type({ email: suggestion! });
    setQuestionedEmail('');
  }

  async function askToConfirm(message: string): Promise<void> {
    const choice = await chooseDialog({
      title: t('auth.checkEmail'),
      message,
      items: [{ label: t('auth.resendEmail') }, { label: t('common.ok') }],
    });
    if (choice === 1) navigation.popTo('Auth', { email });
    if (choice !== 0) return;
    const failure = await run(() => resendConfirmation(email));
    if (failure) toastError(`${t('auth.couldNotResend')}: ${failure}`);
    else toastSuccess(t('auth.confirmationSent', { email: form.fields.email }));
  }

  async function sendToLogIn(): Promise<void> {
    await keepEmail('owner', email);
    toastError(t('auth.accountExistsLogIn'));
    navigation.popTo('Auth', { email });
  }

  return (
    <AuthPage
      ref={page}
      title={t('auth.createAccount')}
      top={<BackLink onPress={() => navigation.goBack()} />}
    >
      <Intro text={t('auth.joinFree')} />
      <InlineError variant="banner" message={form.failure} />
      <EmailField
        label={t('auth.emailAddress')}
        value={form.fields.email}
        onChangeText={(typed) => form.type({ email: typed })}
        onFocus={() => setIsSuggestionShown(false)}
        onBlur={() => setIsSuggestionShown(true)}
      />
      {isSuggestionShown && suggestion ? (
        <EmailSuggestion suggestion={suggestion} onAccept={acceptSuggestion} />
      ) : null}
      <CountryRow country={country} onChange={setCountry} />
      <NewPasswordField
        label={t('auth.password')}
        isShown={isPasswordShown}
        onToggle={() => setIsPasswordShown(!isPasswordShown)}
        value={password}
        onChangeText={(typed) => form.type({ password: typed })}
      />
      <Field
        label={t('auth.referralCode')}
        autoCapitalize="characters"
        value={referralCode}
        onChangeText={(typed) =>
          form.setFields((fields) => ({ ...fields, referralCode: typed.toUpperCase() }))
        }
      />
      <Intro text={t('phase9.referralNote')} />
      <Button label={t('auth.joinNow')} busy={isBusy} disabled={isOAuthBusy} onPress={submit} />
      <OAuthButtons
        disabled={isBusy}
        onBusyChange={setIsOAuthBusy}
        country={country}
        referralCode={referralCode}
      />
      <TermsLine />
      <Intro text={t('auth.crewJoinHint')} />
    </AuthPage>
  );
}
