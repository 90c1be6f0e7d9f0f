import { useState } from 'react';
import { StyleSheet } from 'react-native';
import { Button } from '@/app/ui/Button';
import { EmailField, Field } from '@/app/ui/Field';
import { IconButton } from '@/app/ui/IconButton';
import { InlineError } from '@/app/ui/InlineError';
import { useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { signInAsCrew } from './crewLogin';
import { Intro } from './ui/Intro';
import type { RunningActions } from './ui/useRunningActions';
import type { Form } from './ui/useForm';

interface Props {
  form: Form<{ businessEmail: string; name: string; password: string }>;
  actions: RunningActions;
}

/** Signs in a member of a team. The root then shows the next screen. */
export function CrewForm({ form, actions: { isBusy, run } }: Props) {
  const colors = useTheme();
  const [isShown, setIsShown] = useState(false);
  const { businessEmail, name, password } = form.fields;

  async function signIn(): Promise<void> {
    if (isBusy) return;
    form.setFailure(null);
    form.setFailure(await run(() => signInAsCrew(form.fields)));
  }

  return (
    <>
      <Intro text={t('auth.teamLoginIntro')} />
      <InlineError variant="banner" message={form.failure} />
      <EmailField
        label={t('auth.businessEmail')}
        value={businessEmail}
        onChangeText={(typed) => form.type({ businessEmail: typed })}
      />
      <Field
        label={t('auth.yourNameExample')}
        value={name}
        onChangeText={(typed) => form.type({ name: typed })}
      />
      <Field
        label={t('auth.password')}
        autoCapitalize="none"
        autoComplete="current-password"
        secureTextEntry={!isShown}
        value={password}
        onChangeText={(typed) => form.type({ password: typed })}
        onSubmitEditing={signIn}
      >
        <IconButton
          icon={isShown ? 'eye-off' : 'eye'}
          color={colors.textSecondary}
          label={t(isShown ? 'phase9.hidePassword' : 'phase9.showPassword')}
          onPress={() => setIsShown(!isShown)}
          style={styles.eye}
        />
      </Field>
      <Button label={t('auth.teamLogIn')} busy={isBusy} onPress={signIn} />
      <Intro text={t('auth.crewHint')} />
    </>
  );
}

const styles = StyleSheet.create({
  eye: { width: 50, height: 50 },
});
