import { StyleSheet, Text, View } from 'react-native';
import { Icon } from './Icon';
import { boldText, type ThemePalette, useTheme, useThemedStyles } from './theme';

interface Props {
  message?: string | null;
  variant?: 'field' | 'banner';
  accessibilityLabel?: string;
}

export function InlineError({ message, variant = 'field', accessibilityLabel }: Props) {
  const { warningDark } = useTheme();
  const styles = useThemedStyles(makeStyles);
  if (!message) return null;
  const announced = { role: 'alert', 'aria-label': accessibilityLabel || message } as const;
  if (variant !== 'banner') {
    return (
      <Text {...announced} style={styles.field}>
        {message}
      </Text>
    );
  }
  return (
    <View {...announced} accessible style={styles.banner}>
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
