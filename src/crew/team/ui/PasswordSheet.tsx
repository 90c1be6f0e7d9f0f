/*
 * Sets a new password for the member held in sheets. The text is trimmed, checked by passwordIssue
 * and then sent through resetMemberPassword. Problems found by that check appear under the field,
 * while a refusal or a failed request ends in a toast. Only success closes the sheet and empties
 * the field.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { humanizeDbError } from '@/core/dbErrors';
import { toastError, toastSuccess } from '@/core/dialogs';
import { isRecord } from '@/core/json';
import { withSecondTry } from '@/core/net';
import { t } from '@/i18n/messages';
import { mapCreateOperatorError, passwordIssue } from '../accountForm';
import { resetMemberPassword } from '../logins';
import type { Sheets } from '../useSheets';

/** What was typed stays if the user closes the sheet. */
export function PasswordSheet({ sheets }: { sheets: Sheets }) {
  const texts = useTextStyles();
  // Lives outside the Sheet and has no key tied to the opening, unlike the colour and rate forms.
  // That is why opening the sheet again doesn't reset it.
  const [text, setText] = useState('');
  const [error, setError] = useState('');
  const [isBusy, whileBusy] = useBusy();
  const { member } = sheets;
  // The check, the button and the request all use the trimmed text, so spaces around the password
  // never reach the server and spaces alone keep the button disabled.
  const password = text.trim();

  // Clears the error but not the text, so the sheet doesn't open again with an old complaint.
  function close(): void {
    setError('');
    sheets.close();
  }
  async function save(): Promise<void> {
    if (!member) return;
    const issue = passwordIssue(password);
    setError(issue ? t(issue.key, issue.vars) : '');
    if (issue) return;
    try {
      // Passed as a function, because a promise that has already started couldn't be run a second
      // time.
      const { isDone, body } = await withSecondTry(() => resetMemberPassword(member.id, password));
      // A refusal comes back as a normal reply. Throwing it sends it down the same path as a
      // network failure, so the sheet stays open and the text is kept.
      if (!isDone) throw new Error(refusalIn(body));
      // Closes only the opening in which save was pressed. If the user has moved on to another
      // sheet in the meantime, that one stays open.
      close();
      setText('');
      toastSuccess(t('team.passwordUpdated'));
    } catch (failure) {
      toastError(humanizeDbError(failure));
    }
  }
  return (
    <Sheet
      closeButton
      keyboardAware
      visible={sheets.sheet === 'password'}
      title={t('team.resetPasswordTitle')}
      onClose={close}
    >
      <View style={styles.form}>
        <Text style={texts.body}>{t('team.updatePasswordFor', { name: member?.display_name ?? '' })}</Text>
        <View>
          <Field
            label={t('auth.newPassword')}
            placeholder={t('team.newPasswordPlaceholder')}
            autoCapitalize="none"
            autoComplete="new-password"
            secureTextEntry
            isWrong={!!error}
            value={text}
            onChangeText={(typed) => {
              setText(typed);
              setError('');
            }}
          />
          <InlineError message={error} />
        </View>
        <Button
          label={t(isBusy ? 'team.updatingPassword' : 'team.updatePasswordAction')}
          disabled={isBusy || !password}
          onPress={() => void whileBusy(save)}
        />
      </View>
    </Sheet>
  );
}

/** Explains a refused password in the same words as the form for a new member. */
function refusalIn(body: unknown): string {
  // Only a complaint about the password has wording that fits here. For others the server's own
  // text is used: a body of { error: 'Not allowed' } gives 'Not allowed', and a body without such
  // a string gives the fixed sentence.
  const { field, key, vars } = mapCreateOperatorError(body);
  if (field === 'password') return t(key, vars);
  return isRecord(body) && typeof body.error === 'string' ? body.error : 'Failed to reset password';
}

const styles = StyleSheet.create({ form: { gap: Spacing.md } });
