import { StyleSheet, Text } from 'react-native';
import { useTheme } from '@/app/ui/theme';

/** A line that explains a screen or a field. */
export function Intro({ text }: { text: string }) {
  const { textSecondary } = useTheme();
  return <Text style={[styles.text, { color: textSecondary }]}>{text}</Text>;
}

const styles = StyleSheet.create({ text: { fontSize: 15, lineHeight: 21, textAlign: 'center' } });
