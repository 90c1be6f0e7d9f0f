import type { ReactNode } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from './Icon';
import { useTextStyles } from './textStyles';
import { pickRowStyle, useTheme } from './theme';
import { type Tone, toneColors } from './tones';

interface Props {
  /** An icon or an avatar. */
  leading: ReactNode;
  title: string;
  hint?: string;
  /** Makes the row a radio button. Otherwise, it is a plain button. */
  isChosen?: boolean;
  tone?: Exclude<Tone, 'quiet'>;
  disabled?: boolean;
  onPress: () => void;
}

export function PickRow({ leading, title, hint, isChosen, tone, disabled, onPress }: Props) {
  const texts = useTextStyles();
  const colors = useTheme();
  const { primary, textSecondary } = colors;
  const borderColor = tone ? colors[tone] : colors.border;
  return (
    <Pressable
      role={isChosen === undefined ? 'button' : 'radio'}
      aria-checked={isChosen}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.row,
        { borderColor: isChosen ? primary : borderColor },
        (pressed || disabled) && styles.dimmed,
      ]}
    >
      {leading}
      <View style={styles.words}>
        <Text style={[texts.label, tone && { color: toneColors(colors, tone).color }]}>{title}</Text>
        {hint ? <Text style={texts.hint}>{hint}</Text> : null}
      </View>
      <Icon
        name={isChosen ? 'radio-button-on' : 'chevron-forward'}
        size={22}
        color={isChosen ? primary : textSecondary}
      />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: pickRowStyle,
  words: { flex: 1 },
  dimmed: { opacity: 0.5 },
});
