import { StyleSheet, Text } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';

/** A text above some of a section's cards, or instead of them. */
export const Caption = ({ text }: { text: string }) => (
  <Text style={[useTextStyles().quiet, styles.caption]}>{text}</Text>
);

const styles = StyleSheet.create({ caption: { marginBottom: Spacing.sm } });
