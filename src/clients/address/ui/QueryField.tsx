import { useEffect, useRef } from 'react';
import { ActivityIndicator, StyleSheet, TextInput, View, type TextInputInstance } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { Radius, Spacing, useTheme, useThemedStyles, type ThemePalette } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

/** Phones show no keyboard if a field gets the focus before its layout. */
const FOCUS_AFTER_MS = 120;

interface Props {
  label: string;
  placeholder?: string;
  value: string;
  isBusy: boolean;
  takesFocus: boolean;
  onChange: (text: string) => void;
}

export function QueryField({ label, placeholder = label, value, isBusy, takesFocus, onChange }: Props) {
  const { textSecondary } = useTheme();
  const styles = useThemedStyles(makeStyles);
  const input = useRef<TextInputInstance>(null);

  useEffect(() => {
    if (!takesFocus) return;
    const timer = setTimeout(() => input.current?.focus(), FOCUS_AFTER_MS);
    return () => clearTimeout(timer);
  }, [takesFocus]);

  return (
    <View style={styles.frame}>
      <View style={[styles.end, styles.left]}>
        <Icon name="search" size={20} color={textSecondary} />
      </View>
      <TextInput
        ref={input}
        aria-label={label}
        placeholder={placeholder}
        placeholderTextColor={textSecondary}
        autoCapitalize="none"
        autoCorrect={false}
        value={value}
        onChangeText={onChange}
        style={styles.input}
      />
      {isBusy ? (
        <ActivityIndicator
          aria-label={t('common.loading')}
          color={textSecondary}
          style={[styles.end, styles.right]}
        />
      ) : null}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    frame: {
      justifyContent: 'center',
      marginHorizontal: Spacing.md,
      marginVertical: Spacing.sm,
      borderRadius: Radius.md,
      backgroundColor: colors.bgSecondary,
    },
    input: {
      minHeight: 52,
      paddingHorizontal: 44,
      borderRadius: Radius.md,
      fontSize: 17,
      color: colors.textPrimary,
    },
    end: { position: 'absolute', pointerEvents: 'none' },
    left: { left: 14 },
    right: { right: 14 },
  });
