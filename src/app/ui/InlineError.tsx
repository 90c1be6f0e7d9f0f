import { createContext, type RefObject, useContext, useEffect, useRef } from 'react';
import { StyleSheet, Text, View, type ViewInstance } from 'react-native';
import { Icon } from './Icon';
import type { ScrollHandle } from './KeyboardSafeScrollView';
import { boldText, type ThemePalette, useTheme, useThemedStyles } from './theme';

interface Props {
  message?: string | null;
  variant?: 'field' | 'banner';
  accessibilityLabel?: string;
}

/** The form that scrolls to an error when it appears, as the error may stand far above the button that was tapped. */
export const FormWithErrors = createContext<RefObject<ScrollHandle | null> | null>(null);

export function InlineError({ message, variant = 'field', accessibilityLabel }: Props) {
  const { warningDark } = useTheme();
  const styles = useThemedStyles(makeStyles);
  const place = useRef<ViewInstance>(null);
  const form = useContext(FormWithErrors);
  const shown = useRef(message);
  useEffect(() => {
    if (message && message !== shown.current) form?.current?.show(place.current);
    shown.current = message;
  }, [message, form]);
  if (!message) return null;
  const announced = { role: 'alert', 'aria-label': accessibilityLabel || message } as const;
  if (variant !== 'banner') {
    return (
      <Text ref={place} {...announced} style={styles.field}>
        {message}
      </Text>
    );
  }
  return (
    <View ref={place} {...announced} accessible style={styles.banner}>
      <Icon name="alert-circle" size={16} color={warningDark} />
      <Text style={styles.bannerText}>{message}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    field: {
      marginTop: 8,
      ...boldText(14),
      textAlign: 'center',
      color: colors.danger,
    },
    banner: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 8,
      paddingHorizontal: 16,
      paddingVertical: 10,
      backgroundColor: colors.warningBg,
    },
    bannerText: { flex: 1, ...boldText(13), color: colors.warningText },
  });
