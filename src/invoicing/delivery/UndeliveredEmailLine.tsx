/*
 * Shows the warning about an undelivered e-mail in the theme's danger colour. Without `onPress` it
 * is plain text; with it, the same text sits beside an icon in a button.
 */
import { Pressable, StyleSheet, Text } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { Spacing, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { channelDetail } from './clientChannels';

interface Props {
  email?: string | null;
  /** Opens the client's page, to correct the e-mail address. */
  onPress?: () => void;
}

export function UndeliveredEmailLine({ email, onPress }: Props) {
  const { danger: color } = useTheme();
  // A null or blank e-mail becomes the `invoiceWizard.deliverySavedEmail` text here, so the
  // sentence has no gap.
  const address = channelDetail('email', { clientEmail: email });
  const warning = (
    <Text style={[styles.text, { color }]}>
      {t('invoiceWizard.emailUndeliveredLine', { email: address })}
    </Text>
  );
  if (!onPress) return warning;
  return (
    <Pressable
      role="button"
      accessibilityHint={t('invoiceWizard.emailUndeliveredFixHint')}
      onPress={onPress}
      style={styles.button}
    >
      <Icon name="alert-circle" size={20} color={color} />
      {warning}
    </Pressable>
  );
}

/**
 * `flexShrink` lets a long address wrap beside the icon.
 */
const styles = StyleSheet.create({
  button: { minHeight: 48, flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
  text: { flexShrink: 1, fontSize: 14, lineHeight: 19 },
});
