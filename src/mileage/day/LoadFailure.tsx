/*
 * Shows a failed load as a card with the caller's message and a quiet retry button. It keeps no
 * state, so the caller decides when the card appears and what a retry does.
 */
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { textStyles } from '@/app/ui/textStyles';
import { cardStyle, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

interface Props {
  message: string;
  onRetry: () => void;
}

/** Above what is still shown of the log */
export function LoadFailure({ message, onRetry }: Props) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.card}>
      <Text role="alert" style={styles.message}>
        {message}
      </Text>
      <Button variant="quiet" label={t('common.retry')} onPress={onRetry} />
    </View>
  );
}

/**
 * The danger colour stands after the spread so that it wins over a colour in the label style.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: cardStyle(colors),
    message: { ...textStyles(colors).label, color: colors.danger },
  });
