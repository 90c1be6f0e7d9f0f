import { Pressable, StyleSheet } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Icon } from './Icon';
import { Shadows, type ThemePalette, useTheme, useThemedStyles } from './theme';
import { t } from '@/i18n/messages';

/** Floats where the right thumb rests. */
export function AddButton({
  label = t('quickAdd.newJob'),
  onPress,
}: {
  label?: string;
  onPress: () => void;
}) {
  const styles = useThemedStyles(makeStyles);
  const bottom = useSafeAreaInsets().bottom + 30;
  return (
    <Pressable
      role="button"
      aria-label={label}
      onPress={onPress}
      style={({ pressed }) => [styles.button, { bottom }, pressed && styles.pressed]}
    >
      <Icon name="add" size={32} color={useTheme().bgCard} />
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    button: {
      position: 'absolute',
      right: 20,
      width: 60,
      height: 60,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: 30,
      backgroundColor: colors.textPrimary,
      ...Shadows.floating,
    },
    pressed: { opacity: 0.7 },
  });
