import { useState } from 'react';
import { StyleSheet, Text, TextInput } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { checkAppleStaysConnected } from '@/auth/appleSignIn';
import { t } from '@/i18n/messages';

/** Users type this word to confirm the deletion, whatever their language. */
export const DELETION_WORD = 'DELETE';

interface Props {
  title: string;
  /** The last sentence asks for `DELETION_WORD`. */
  sentences: string[];
  buttonLabel: string;
  isDeleting: boolean;
  /** Returns what went wrong, in words. */
  remove: () => Promise<string | undefined>;
  onCancel: () => void;
}

export function ConfirmDeletionStep(props: Props) {
  const { title, sentences, buttonLabel, isDeleting, remove, onCancel } = props;
  const { textSecondary } = useTheme();
  const styles = useThemedStyles(makeStyles);
  const [typed, setTyped] = useState('');
  const [failure, setFailure] = useState('');
  const { data: staysAtApple } = useLoad(checkAppleStaysConnected, []);
  return (
    <>
      <Text role="heading" style={styles.title}>
        {title}
      </Text>
      {staysAtApple ? <Text style={styles.text}>{t('settings.deleteAtApple')}</Text> : null}
      {sentences.map((sentence) => (
        <Text key={sentence} style={styles.text}>
          {sentence}
        </Text>
      ))}
      <InlineError variant="banner" message={failure} />
      <TextInput
        aria-label={DELETION_WORD}
        placeholder={DELETION_WORD}
        placeholderTextColor={textSecondary}
        autoCapitalize="characters"
        autoCorrect={false}
        editable={!isDeleting}
        value={typed}
        onChangeText={(text) => {
          setTyped(text);
          setFailure('');
        }}
        style={styles.word}
      />
      <Button
        variant="danger"
        label={buttonLabel}
        disabled={typed !== DELETION_WORD}
        busy={isDeleting}
        onPress={async () => {
          setFailure('');
          setFailure((await remove()) ?? '');
        }}
      />
      <Button variant="quiet" label={t('common.cancel')} disabled={isDeleting} onPress={onCancel} />
    </>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: { ...textStyles(colors).heading, textAlign: 'center' },
    text: { ...textStyles(colors).body, textAlign: 'center' },
    word: {
      ...boldText(20),
      minHeight: 52,
      paddingHorizontal: Spacing.md,
      borderWidth: 1,
      borderColor: colors.borderStrong,
      borderRadius: Radius.md,
      textAlign: 'center',
      letterSpacing: 4,
      color: colors.textPrimary,
    },
  });
