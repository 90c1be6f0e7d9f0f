import { Text } from 'react-native';
import { textStyles } from '@/app/ui/textStyles';
import { useTheme } from '@/app/ui/theme';
import { successText, toneColors } from '@/app/ui/tones';

export interface ResultLine {
  text: string;
  tone: 'success' | 'warning' | 'danger';
}

/** A sentence in the colour of its news. */
export function TonedLine({ text, tone }: ResultLine) {
  const colors = useTheme();
  const color = tone === 'success' ? successText(colors) : toneColors(colors, tone).color;
  return <Text style={[textStyles(colors).body, { color }]}>{text}</Text>;
}
