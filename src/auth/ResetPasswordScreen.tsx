import { useNavigation } from '@react-navigation/native';
import { useRef, useState } from 'react';
import { Button } from '@/app/ui/Button';
import { alertDialog, toastError } from '@/core/dialogs';
import { Field, NewPasswordField } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { LinkButton } from '@/app/ui/LinkButton';
import { humanizeDbError } from '@/core/dbErrors';
import { isOfflineFailure } from '@/core/net';
import { t, type TextKey } from '@/i18n/messages';
import { registerOnlyThisPhone } from '@/messaging/push/registration';
import { savePassword } from './accountData';
import { signOutByHand } from './signOut';
import { MIN_PASSWORD_LENGTH } from './signUp';
import { AuthPage } from './ui/AuthPage';
import { BackLink } from './ui/BackLink';
import { Intro } from './ui/Intro';
import { useRunningActions } from './ui/useRunningActions';
import { useForm } from './ui/useForm';

interface Props {
  onComplete: () => void;
}

/** Sets a new password, by choice or because the account requires it. */
export function ResetPasswordScreen({ onComplete }: Props) {
  const navigation = useNavigation();
  const form = useForm({ password: '', confirmation: '' });
  const [isShown, setIsShown] = useState(false);
  const { isBusy, run } = useRunningActions();
  const { password, confirmation } = form.fields;
  /** The last password that was sent, but got no answer. The backend may have stored it already. */
  const unanswered = useRef('');

  async function submit(): Promise<void> {
    if (isBusy) return;
    const problem = findProblem(password, confirmation);
    form.setFailure(problem);
    if (problem) return;
    try {
      const { error } = await run(() => savePassword(password));
      if (isOfflineFailure(error)) throw error;
      const isInForce = error?.code === SAME_PASSWORD && password === unanswered.current;
      if (error && !isInForce) {
        const key = REFUSALS[error.code ?? ''];
        toastError(key ? t(key) : humanizeDbError(error, t('common.error')));
        return;
      }
    } catch {
      unanswered.current = password;
      toastError(t('auth.connectionBody'));
      return;
    }
    void registerOnlyThisPhone();
    await alertDialog({ title: t('auth.passwordUpdated'), message: t('auth.passwordUpdatedBody') });
    onComplete();
  }

  return (
    <AuthPage
      title={t('auth.setNewPassword')}
      top={navigation.canGoBack() ? <BackLink onPress={navigation.goBack} /> : null}
    >
      <Intro text={t('auth.enterNewPassword')} />
      <NewPasswordField
        label={t('auth.newPassword')}
        isShown={isShown}
        onToggle={() => setIsShown(!isShown)}
        value={password}
        onChangeText={(typed) => form.type({ password: typed })}
      />
      <Field
        label={t('auth.confirmPassword')}
        autoComplete="new-password"
        autoCapitalize="none"
        secureTextEntry={!isShown}
        value={confirmation}
        onChangeText={(typed) => form.type({ confirmation: typed })}
        onSubmitEditing={submit}
      />
      <InlineError variant="banner" message={form.failure} />
      <Button label={t('auth.updatePassword')} busy={isBusy} onPress={submit} />
      {navigation.canGoBack() ? null : (
        <LinkButton
          label={t('firstRun.notYouSignOut')}
          disabled={isBusy}
          onPress={() => void signOutByHand('reset_password_screen')}
          style={{ alignSelf: 'center' }}
        />
      )}
    </AuthPage>
  );
}

const SAME_PASSWORD = 'same_password';
const REFUSALS: Record<string, TextKey> = {
  [SAME_PASSWORD]: 'auth.passwordSame',
  weak_password: 'auth.passwordWeak',
};

function findProblem(password: string, confirmation: string): string | null {
  if (!password || !confirmation) return t('auth.fillBothPasswords');
  if (password.length < MIN_PASSWORD_LENGTH) return t('auth.passwordTooShortBody');
  return password === confirmation ? null : t('auth.passwordsDontMatchBody');
}
