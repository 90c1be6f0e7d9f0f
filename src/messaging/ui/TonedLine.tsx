/*
 * Shows the outcome of an action as one line of body text, coloured by its tone.
 */
import { Text } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { useTheme } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';

export interface ResultLine {
  text: string;
  tone: 'success' | 'warning' | 'danger';
}

/**
 * The tone's colour comes last, so that it replaces the one in the body style.
 */
export function TonedLine({ text, tone }: ResultLine) {
  const colors = useTheme();
  return <Text style={[textStyles(colors).body, { color: toneColors(colors, tone).color }]}>{text}</Text>;
}
