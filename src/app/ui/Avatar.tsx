import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';

/** A circle in a member's colour. Their name stands beside it, so a screen reader passes over it. */
export const Avatar = ({
  color,
  size = 36,
  children,
}: {
  color: string;
  size?: number;
  children: ReactNode;
}) => (
  <View
    aria-hidden
    style={[styles.circle, { width: size, height: size, borderRadius: size / 2, backgroundColor: color }]}
  >
    {children}
  </View>
);

const styles = StyleSheet.create({ circle: { alignItems: 'center', justifyContent: 'center' } });
