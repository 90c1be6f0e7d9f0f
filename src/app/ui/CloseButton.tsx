import { Pressable, StyleSheet } from 'react-native';
import { Icon } from './Icon';
import { useTheme } from './theme';

interface Props {
  label: string;
  size?: number;
  disabled?: boolean;
  onPress: () => void;
}

export function CloseButton({ label, size = 26, disabled, onPress }: Props) {
  const colors = useTheme();
  return (
    <Pressable role="button" aria-label={label} disabled={disabled} onPress={onPress} style={styles.button}>
      <Icon name="close" size={size} color={disabled ? colors.textDisabled : colors.textPrimary} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { width: 48, height: 48, alignItems: 'center', justifyContent: 'center' },
});
