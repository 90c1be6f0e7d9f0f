import type { RefObject } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { IconButton } from '@/app/ui/IconButton';
import { popupStyles } from '@/app/ui/popupStyles';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { type Attempts, PIN_LENGTH, type PinRequest, usePinEntry } from './usePinEntry';

export interface PinPadProps extends PinRequest {
  title: string;
  /** Shown only when a PIN is checked. */
  subtitle?: string;
  /** Why the chosen PIN could not be saved. Each new error starts the choice again. */
  externalError?: string | null;
  onClose: () => void;
}

interface Props extends PinPadProps {
  isOpen: boolean;
  attempts: RefObject<Attempts>;
}

const DIGITS = '123456789';

export function PinPad({ title, subtitle, externalError, onClose, isOpen, attempts, ...request }: Props) {
  const styles = useThemedStyles(makeStyles);
  const entry = usePinEntry(request, { isOpen, attempts, firstError: externalError });
  const choosing = t(entry.isConfirming ? 'timesheets.pinConfirmSubtitle' : 'timesheets.pinChooseSubtitle');
  const line = request.mode === 'set' ? choosing : (subtitle ?? t('timesheets.pinEnterSubtitle'));

  const digitKey = (digit: string) => (
    <Pressable
      key={digit}
      role="button"
      onPress={() => entry.pressDigit(digit)}
      style={({ pressed }) => [styles.key, styles.digit, pressed && styles.pressed]}
    >
      <Text style={styles.digitText}>{digit}</Text>
    </Pressable>
  );

  return (
    <View style={styles.backdrop}>
      <View style={styles.card}>
        <Text role="heading" style={styles.title}>
          {title}
        </Text>
        <Text style={styles.subtitle}>{line}</Text>
        <View
          role="progressbar"
          aria-label={line}
          aria-valuemin={0}
          aria-valuemax={PIN_LENGTH}
          aria-valuenow={entry.typedCount}
          style={styles.dots}
        >
          {Array.from({ length: PIN_LENGTH }, (_, place) => (
            <View key={place} style={[styles.dot, place < entry.typedCount && styles.filledDot]} />
          ))}
        </View>
        <Text role="alert" style={styles.error}>
          {entry.error}
        </Text>
        <View style={styles.keys}>
          {Array.from(DIGITS, digitKey)}
          <View style={styles.key} />
          {digitKey('0')}
          <IconButton
            icon="backspace-outline"
            size={28}
            label={t('common.delete')}
            onPress={entry.pressBackspace}
            style={styles.key}
          />
        </View>
        <IconButton
          icon="close"
          size={24}
          color={styles.subtitle.color}
          label={t('common.close')}
          onPress={onClose}
          style={styles.close}
        />
      </View>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    backdrop: popupStyles(colors).backdrop,
    card: {
      ...popupStyles(colors).card,
      maxWidth: 340,
      alignItems: 'center',
      padding: Spacing.lg,
      paddingTop: Spacing.xl,
    },
    close: { position: 'absolute', top: Spacing.xs, right: Spacing.xs },
    title: { marginHorizontal: Spacing.lg, ...textStyles(colors).heading, textAlign: 'center' },
    subtitle: { marginTop: Spacing.xs, ...textStyles(colors).quiet, textAlign: 'center' },
    dots: { flexDirection: 'row', gap: Spacing.md, marginTop: Spacing.lg },
    dot: { width: 18, height: 18, borderWidth: 2, borderColor: colors.textSecondary, borderRadius: 9 },
    filledDot: { borderColor: colors.primary, backgroundColor: colors.primary },
    // Keeps its height without a text, so that no key moves under the thumb.
    error: {
      minHeight: 20,
      marginVertical: Spacing.sm,
      ...boldText(16),
      textAlign: 'center',
      color: colors.danger,
    },
    keys: {
      alignSelf: 'stretch',
      flexDirection: 'row',
      flexWrap: 'wrap',
      justifyContent: 'center',
      gap: Spacing.sm,
    },
    // Three in a row, also on the narrowest phone.
    key: { flexGrow: 1, flexBasis: '30%', maxWidth: 84, height: 64 },
    digit: {
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: Radius.md,
      backgroundColor: colors.bgTertiary,
    },
    pressed: { opacity: 0.5 },
    digitText: { ...boldText(26), color: colors.textPrimary },
  });
