import { StyleSheet, Text, View } from 'react-native';
import { Spacing, useTheme } from './theme';

export const EmptyState = ({ text }: { text: string }) => (
  <View style={styles.place}>
    <Text style={[styles.text, { color: useTheme().textSecondary }]}>{text}</Text>
  </View>
);

const styles = StyleSheet.create({
  place: { flexGrow: 1, justifyContent: 'center', padding: Spacing.xl },
  text: { fontSize: 16, lineHeight: 22, textAlign: 'center' },
});
