import { StyleSheet, Text } from 'react-native';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';

export const Caption = ({ text }: { text: string }) => (
  <Text style={[useTextStyles().quiet, styles.caption]}>{text}</Text>
);

const styles = StyleSheet.create({ caption: { marginBottom: Spacing.sm } });
