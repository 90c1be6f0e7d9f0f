import { StyleSheet, TextInput, View } from 'react-native';
import { Icon } from './Icon';
import { IconButton } from './IconButton';
import { Radius, Spacing, type ThemePalette, useTheme, useThemedStyles } from './theme';

interface Props {
  /** Also the placeholder. */
  label: string;
  clearLabel: string;
  value: string;
  onChange: (text: string) => void;
  autoFocus?: boolean;
}

export function SearchField({ label, clearLabel, value, onChange, autoFocus }: Props) {
  const { textSecondary } = useTheme();
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.box}>
      <TextInput
        aria-label={label}
        placeholder={label}
        placeholderTextColor={textSecondary}
        autoCorrect={false}
        autoCapitalize="none"
        enterKeyHint="search"
        autoFocus={autoFocus}
        value={value}
        onChangeText={onChange}
        style={[styles.input, value ? styles.besideClear : null]}
      />
      <View style={styles.glass}>
        <Icon name="search" size={20} color={textSecondary} />
      </View>
      {value ? (
        <IconButton
          icon="close-circle"
          size={20}
          color={textSecondary}
          label={clearLabel}
          onPress={() => onChange('')}
          style={styles.clear}
        />
      ) : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    box: { justifyContent: 'center', marginHorizontal: Spacing.md, marginBottom: Spacing.sm },
    input: {
      minHeight: 48,
      paddingLeft: 42,
      paddingRight: Spacing.sm,
      borderWidth: 1,
      borderColor: colors.borderStrong,
      borderRadius: Radius.md,
      fontSize: 16,
      color: colors.textPrimary,
      backgroundColor: colors.bgCard,
    },
    besideClear: { paddingRight: 48 },
    glass: { position: 'absolute', left: 14, pointerEvents: 'none' },
    clear: { position: 'absolute', right: 0 },
  });
