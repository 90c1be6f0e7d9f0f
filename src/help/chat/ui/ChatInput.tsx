import { StyleSheet, type TextInputProps, View } from 'react-native';
import { Field } from '@/app/ui/Field';
import { IconButton } from '@/app/ui/IconButton';
import { Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

interface Props extends TextInputProps {
  placeholder: string;
  value: string;
  /** The last message is still being answered. */
  isBusy?: boolean;
  onChangeText: (text: string) => void;
  /** Gets the trimmed text, which is never empty. */
  onSend: (text: string) => void;
}

export function ChatInput({ placeholder, isBusy = false, onSend, ...props }: Props) {
  const { bgCard } = useTheme();
  const styles = useThemedStyles(makeStyles);
  const text = props.value.trim();

  function send(): void {
    if (!text || isBusy) return;
    props.onChangeText('');
    onSend(text);
  }
  return (
    <View style={styles.row}>
      <View style={styles.field}>
        <Field
          autoCorrect
          lines={1}
          maxHeight={120}
          label={placeholder}
          editable={!isBusy}
          onSubmitEditing={send}
          {...props}
        />
      </View>
      <IconButton
        icon="arrow-up"
        label={t('common.send')}
        color={bgCard}
        disabled={!text || isBusy}
        onPress={send}
        style={[styles.button, (!text || isBusy) && styles.dimmed]}
      />
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      flexDirection: 'row',
      alignItems: 'flex-end',
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: Spacing.sm,
      borderTopWidth: 1,
      borderTopColor: colors.border,
    },
    field: { flex: 1 },
    button: { borderRadius: 24, backgroundColor: colors.textPrimary },
    dimmed: { opacity: 0.4 },
  });
