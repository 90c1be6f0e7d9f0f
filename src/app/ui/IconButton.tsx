import type { ComponentRef, Ref } from 'react';
import {
  Pressable,
  type PressableProps,
  type StyleProp,
  StyleSheet,
  type View,
  type ViewStyle,
} from 'react-native';
import { Icon, type IconName } from './Icon';
import { useTheme } from './theme';

interface Props extends Pick<
  PressableProps,
  'accessibilityActions' | 'aria-expanded' | 'hitSlop' | 'onAccessibilityAction' | 'testID'
> {
  icon: IconName;
  /** What a tap does. A screen reader says it, and tests find the button by it. */
  label: string;
  /** The icon's size. The button itself is at least 48 points. */
  size?: number;
  color?: string;
  disabled?: boolean;
  onPress: () => void;
  /** Layout and background only. */
  style?: StyleProp<ViewStyle>;
  ref?: Ref<ComponentRef<typeof View>>;
}

export function IconButton({ icon, label, size = 22, color, disabled, onPress, style, ...props }: Props) {
  const { textPrimary, textDisabled } = useTheme();
  return (
    <Pressable
      {...props}
      role="button"
      aria-label={label}
      disabled={disabled}
      onPress={() => onPress()}
      style={({ pressed }) => [styles.button, style, pressed && styles.pressed]}
    >
      <Icon name={icon} size={size} color={disabled ? textDisabled : (color ?? textPrimary)} />
    </Pressable>
  );
}

const styles = StyleSheet.create({
  button: { minWidth: 48, minHeight: 48, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.5 },
});
