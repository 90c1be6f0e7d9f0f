import type { ReactNode, Ref } from 'react';
import { StyleSheet, TextInput, type TextInputInstance, type TextInputProps, View } from 'react-native';
import { LinkButton } from './LinkButton';
import { Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from './theme';
import { t } from '@/i18n/messages';

interface Props extends TextInputProps {
  ref?: Ref<TextInputInstance>;
  label: string;
  /** Beside the text. */
  children?: ReactNode;
}

export function Field({ label, children, ...props }: Props) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.frame}>
      <TextInput
        aria-label={label}
        placeholder={label}
        placeholderTextColor={colors.textSecondary}
        autoCorrect={false}
        {...props}
        style={styles.input}
      />
      {children}
    </View>
  );
}

/** For addresses. */
export const EmailField = (props: Props) => (
  <Field autoComplete="email" autoCapitalize="none" inputMode="email" {...props} />
);

interface PasswordProps extends Props {
  isShown: boolean;
  onToggle: () => void;
}

/** For a password that is chosen now: it can be checked before it is sent. */
export const NewPasswordField = ({ isShown, onToggle, ...props }: PasswordProps) => (
  <Field autoComplete="new-password" autoCapitalize="none" secureTextEntry={!isShown} {...props}>
    <LinkButton
      label={t(isShown ? 'phase9.hidePassword' : 'phase9.showPassword')}
      onPress={onToggle}
      style={{ paddingHorizontal: Spacing.md }}
    />
  </Field>
);

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    frame: {
      flexDirection: 'row',
      alignItems: 'center',
      borderWidth: 1,
      borderColor: colors.borderStrong,
      borderRadius: Radius.md,
    },
    input: {
      flex: 1,
      minWidth: 0, // else a browser's field is wider than the phone
      minHeight: 50,
      paddingHorizontal: Spacing.md,
      fontSize: 16,
      color: colors.textPrimary,
    },
  });
