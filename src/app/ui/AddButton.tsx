import { Pressable, StyleSheet } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { Icon } from './Icon';
import { Shadows, type ThemePalette, useTheme, useThemedStyles } from './theme';
import { t } from '@/i18n/messages';

/** The space below a list, so that its last row can be scrolled clear of the button. */
export const ADD_BUTTON_ROOM = 100;

interface Props {
  label?: string;
  /** The parent places the button. */
  docked?: boolean;
  onPress: () => void;
}

/** Floats where the right thumb rests. */
export function AddButton({ label = t('quickAdd.newJob'), docked, onPress }: Props) {
  const styles = useThemedStyles(makeStyles);
  const bottom = useSafeAreaInsets().bottom + 30;
  return (
    <Pressable
      role="button"
      aria-label={label}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        !docked && [styles.floating, { bottom }],
        pressed && styles.pressed,
      ]}
    >
      <Icon name="add" size={32} color={useTheme().bgCard} />
    </Pressable>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    button: {
      width: 60,
      height: 60,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: 30,
      backgroundColor: colors.textPrimary,
      ...Shadows.floating,
    },
    floating: { position: 'absolute', right: 20 },
    pressed: { opacity: 0.7 },
  });
