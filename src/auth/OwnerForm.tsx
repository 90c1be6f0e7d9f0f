import { useState } from 'react';
import { openedPagePath } from '@/app/navigation/pageAddress';
import { alertDialog } from '@/core/dialogs';
import { Button } from '@/app/ui/Button';
import { EmailField, Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { t } from '@/i18n/messages';
import { sendResetPassword, signInWithEmail } from './emailSignIn';
import { OAuthButtons } from './OAuthButtons';
import { Intro } from './ui/Intro';
import { TextLink } from './ui/TextLink';
import type { RunningActions } from './ui/useRunningActions';
import type { Form } from './ui/useForm';

interface Props {
  form: Form<{ email: string; password: string }>;
  actions: RunningActions;
}

/** Signs in with the user's own email address. The root then shows the next screen. */
export function OwnerForm({ form, actions: { isBusy, run } }: Props) {
  const [isOAuthBusy, setIsOAuthBusy] = useState(false);
  const { email, password } = form.fields;

  async function signIn(): Promise<void> {
    if (isBusy || isOAuthBusy) return;
    form.setFailure(null);
    form.setFailure(await run(() => signInWithEmail(email, password)));
  }

  async function resetPassword(): Promise<void> {
    form.setFailure(null);
    const failure = await run(() => sendResetPassword(email, openedPagePath()));
    form.setFailure(failure);
    if (!failure) await alertDialog({ title: t('auth.checkEmail'), message: t('auth.resetSent', { email }) });
  }

  return (
    <>
      <Intro text={t('auth.manageBusiness')} />
      <InlineError variant="banner" message={form.failure} />
      <EmailField
        label={t('auth.emailAddress')}
        value={email}
        onChangeText={(typed) => form.type({ email: typed })}
      />
      <Field
        label={t('auth.password')}
        autoComplete="current-password"
        secureTextEntry
        value={password}
        onChangeText={(typed) => form.type({ password: typed })}
        onSubmitEditing={signIn}
      />
      <TextLink label={t('auth.forgotPassword')} onPress={resetPassword} />
      <Button label={t('auth.logIn')} busy={isBusy} disabled={isOAuthBusy} onPress={signIn} />
      <OAuthButtons disabled={isBusy} onBusyChange={setIsOAuthBusy} />
    </>
  );
}
