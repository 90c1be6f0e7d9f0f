import { ActivityIndicator, Pressable, StyleSheet } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { dark } from '@/app/ui/theme';

interface Props {
  icon: IconName;
  label: string;
  color?: string;
  busy?: boolean;
  disabled?: boolean;
  onPress: () => void;
}

export const ViewerButton = ({ icon, label, color = dark.white, busy, disabled = busy, onPress }: Props) => (
  <Pressable
    role="button"
    aria-label={label}
    aria-busy={busy}
    disabled={disabled}
    onPress={onPress}
    style={({ pressed }) => [styles.button, (pressed || (disabled && !busy)) && styles.dimmed]}
  >
    {busy ? <ActivityIndicator color={color} /> : <Icon name={icon} size={24} color={color} />}
  </Pressable>
);

const SIZE = 48;
/** A dark background for buttons and texts over a picture, as the picture may be light. */
export const OVER_PICTURE = 'rgba(0, 0, 0, 0.7)';

const styles = StyleSheet.create({
  button: {
    width: SIZE,
    height: SIZE,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: SIZE / 2,
    backgroundColor: OVER_PICTURE,
  },
  dimmed: { opacity: 0.5 },
});
