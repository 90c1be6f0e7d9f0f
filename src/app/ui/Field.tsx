import { type ReactNode, type Ref, useState } from 'react';
import { StyleSheet, Text, TextInput, type TextInputInstance, type TextInputProps, View } from 'react-native';
import { LinkButton } from './LinkButton';
import { Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from './theme';
import { withLatinDigits } from '@/core/money';
import { t } from '@/i18n/messages';

interface Props extends TextInputProps {
  ref?: Ref<TextInputInstance>;
  label: string;
  /** A currency or a unit, before or after the text. */
  before?: string;
  after?: string;
  /** The least height in lines, for a text of several lines. */
  lines?: number;
  /** The greatest height: a longer text scrolls. */
  maxHeight?: number;
  isWrong?: boolean;
  /** For a field without a title: shows the label above the typed text. */
  keepsLabel?: boolean;
  /** Beside the text, or below it on a narrow screen. */
  children?: ReactNode;
}

const KEYPADS = ['decimal', 'numeric', 'tel'];

/** Well below the database's limit of 20,000 letters. */
export const LONGEST_TEXT = 10_000;

export function Field(all: Props) {
  const { label, before, after, lines, maxHeight, isWrong, keepsLabel, children, ...props } = all;
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const [isFocused, setIsFocused] = useState(false);
  const isLocked = props.editable === false;
  const isLabelled = keepsLabel && !!props.value;
  const isWrapping = !!children || isLabelled;
  return (
    <View
      style={[
        styles.frame,
        isWrapping && styles.wrapping,
        isFocused && styles.focused,
        isWrong && styles.wrong,
        isLocked && styles.locked,
      ]}
    >
      {isLabelled ? (
        <Text aria-hidden numberOfLines={1} style={styles.label}>
          {label}
        </Text>
      ) : null}
      {before ? <Text style={[styles.affix, styles.before]}>{before}</Text> : null}
      <TextInput
        aria-label={label}
        placeholder={label}
        placeholderTextColor={colors.textSecondary}
        autoCorrect={false}
        multiline={!!lines}
        {...props}
        // Never below the text's own length: Android would cut a long text, such as imported notes, and the next letter
        // typed would save the cut one.
        maxLength={Math.max(props.maxLength ?? LONGEST_TEXT, props.value?.length ?? 0)}
        onChangeText={(text) =>
          props.onChangeText?.(KEYPADS.includes(props.inputMode ?? '') ? withLatinDigits(text) : text)
        }
        onFocus={(event) => {
          setIsFocused(true);
          props.onFocus?.(event);
        }}
        onBlur={(event) => {
          setIsFocused(false);
          props.onBlur?.(event);
        }}
        style={[
          styles.input,
          !!children && styles.besideOthers,
          isLabelled && styles.belowLabel,
          isLocked && styles.lockedText,
          lines ? { ...styles.text, minHeight: lines * 22 + 28, maxHeight } : null,
        ]}
      />
      {after ? <Text style={[styles.affix, styles.after]}>{after}</Text> : null}
      {children}
    </View>
  );
}

export const EmailField = (props: Props) => (
  <Field autoComplete="email" autoCapitalize="none" inputMode="email" {...props} />
);

interface PasswordProps extends Props {
  isShown: boolean;
  onToggle: () => void;
}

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
    wrapping: { flexWrap: 'wrap', justifyContent: 'flex-end' },
    focused: { borderColor: colors.textPrimary },
    wrong: { borderColor: colors.danger, backgroundColor: colors.dangerBg },
    locked: { borderColor: colors.border, backgroundColor: colors.bgTertiary },
    lockedText: { color: colors.textSecondary },
    affix: { fontSize: 16, color: colors.textSecondary },
    before: { paddingLeft: Spacing.md, marginRight: -Spacing.sm },
    after: { paddingRight: Spacing.md },
    input: {
      flex: 1,
      minWidth: 0, // or the field would be wider than a phone in browsers
      minHeight: 50,
      // The frame shows the focus, so the browser's own outline is hidden.
      outlineStyle: 'solid',
      outlineWidth: 0,
      paddingHorizontal: Spacing.md,
      fontSize: 16,
      color: colors.textPrimary,
    },
    besideOthers: { flexBasis: 160 },
    label: {
      width: '100%',
      paddingTop: 6,
      paddingHorizontal: Spacing.md,
      fontSize: 12,
      lineHeight: 14,
      color: colors.textSecondary,
    },
    belowLabel: { minHeight: 30, paddingVertical: 0 }, // so the frame stays as high as it was, also on Android
    text: { paddingVertical: 14, lineHeight: 22, textAlignVertical: 'top' },
  });
