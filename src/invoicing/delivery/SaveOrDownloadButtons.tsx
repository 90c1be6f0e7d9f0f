import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';

interface Props {
  draftLabel: string;
  disabled?: boolean;
  onSaveDraft: () => void;
  onDownloadPdf: () => void;
}

/** The two ways to keep a document without sending it. */
export function SaveOrDownloadButtons({ draftLabel, disabled, onSaveDraft, onDownloadPdf }: Props) {
  const styles = useThemedStyles(makeStyles);
  const button = (icon: IconName, label: string, onPress: () => void) => (
    <Pressable
      role="button"
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [styles.button, (pressed || disabled) && styles.dimmed]}
    >
      <Icon name={icon} size={20} color={styles.label.color} />
      <Text style={styles.label}>{label}</Text>
    </Pressable>
  );
  return (
    <View style={styles.row}>
      {button('save-outline', draftLabel, onSaveDraft)}
      {button('download-outline', t('invoiceWizard.deliveryDownloadPdf'), onDownloadPdf)}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: { flexDirection: 'row', gap: Spacing.sm },
    button: {
      flex: 1,
      minHeight: 60,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: Spacing.sm,
      paddingHorizontal: 12,
      paddingVertical: Spacing.sm,
      borderWidth: 1,
      borderStyle: 'dashed',
      borderColor: colors.textMuted,
      borderRadius: Radius.md,
    },
    dimmed: { opacity: 0.5 },
    label: { flexShrink: 1, ...boldText(15), color: colors.textPrimary },
  });
