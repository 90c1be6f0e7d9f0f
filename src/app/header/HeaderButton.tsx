/*
 * Provides the icon button that the header's parts share, and a small dot to lay over its icon.
 */
import type { ReactNode } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../ui/Icon';

interface Props {
  icon: IconName;
  label: string;
  color: string;
  onPress: () => void;
  /** A badge or a dot over the icon. */
  children?: ReactNode;
}

/**
 * Nothing but an icon is visible, so `label` is what screen readers have to go by. Children come
 * after the icon and are therefore drawn over it.
 */
export const HeaderButton = ({ icon, label, color, onPress, children }: Props) => (
  <Pressable
    role="button"
    aria-label={label}
    onPress={onPress}
    style={({ pressed }) => [styles.button, pressed && styles.pressed]}
  >
    <Icon name={icon} size={24} color={color} />
    {children}
  </Pressable>
);

export const Dot = ({ color }: { color: string }) => (
  <View style={[styles.dot, { backgroundColor: color }]} />
);

const styles = StyleSheet.create({
  button: { width: 44, height: 48, alignItems: 'center', justifyContent: 'center' },
  pressed: { opacity: 0.5 },
  dot: { position: 'absolute', top: 11, right: 9, width: 9, height: 9, borderRadius: 5 },
});
