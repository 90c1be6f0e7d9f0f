import { type ComponentProps, type ReactNode, useEffect, useRef, useState } from 'react';
import { StyleSheet, Text, type TextInputInstance, View } from 'react-native';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import type { ClientFormProblem } from '../../saving/checks';

interface LabelledProps {
  label: string;
  /** In brackets behind the label. */
  aside?: string;
  children?: ReactNode;
}

export function Labelled({ label, aside, children }: LabelledProps) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.group}>
      <Text>
        <Text style={styles.label}>{label}</Text>
        {aside ? <Text style={styles.hint}>{`  (${aside})`}</Text> : null}
      </Text>
      {children}
    </View>
  );
}

export const Hint = ({ children }: { children: string }) => (
  <Text style={useThemedStyles(makeStyles).hint}>{children}</Text>
);

/** Without "off", the phone offers the user's own address. */
export const EMAIL_INPUT = { inputMode: 'email', autoCapitalize: 'none', autoComplete: 'off' } as const;

interface Props extends ComponentProps<typeof Field>, LabelledProps {
  hint?: string;
  /** Why the text couldn't be saved. Shown until the text is changed. */
  problem?: ClientFormProblem | null;
  isNarrow?: boolean;
}

/** A field under its label. If it has several lines, a counter appears after half of `maxLength`. */
export function FormField({ aside, hint, problem, isNarrow, children, ...props }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { label, value = '', lines, maxLength = Infinity } = props;
  const input = useRef<TextInputInstance>(null);
  const [checked, setChecked] = useState({ problem, value });
  if (checked.problem !== problem) setChecked({ problem, value });
  const message = value === checked.value ? problem?.message : null;
  // Scrolls to the field, as Save may be far above.
  useEffect(() => {
    if (problem) input.current?.focus();
  }, [problem]);

  return (
    <Labelled label={label} aside={aside}>
      <View>
        <View style={isNarrow && styles.narrow}>
          <Field {...props} ref={input} isWrong={!!message} />
        </View>
        {children}
        <View style={styles.message}>
          <InlineError message={message} />
        </View>
      </View>
      {lines && value.length > maxLength / 2 ? (
        <Text style={[styles.hint, styles.counter]}>{`${value.length}/${maxLength}`}</Text>
      ) : null}
      {hint ? <Hint>{hint}</Hint> : null}
    </Labelled>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    group: { gap: Spacing.sm },
    label: { ...boldText(14), letterSpacing: 0.4, textTransform: 'uppercase', color: colors.textPrimary },
    hint: textStyles(colors).hint,
    message: { alignItems: 'flex-start' },
    counter: { textAlign: 'right' },
    narrow: { width: 140 },
  });
