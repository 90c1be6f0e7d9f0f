import { Pressable, type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { boldText, Spacing, useTheme } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { CardSize } from './cardSize';
import { workCardStyles } from './cardFrame';
import type { CardStatus } from './cardStatus';
import { buttonColors } from './workCardColors';

interface MainProps {
  status: CardStatus;
  size: CardSize;
  icon: IconName;
  label: string;
  showsLabel: boolean;
  onPress: () => void;
}

export function MainButton({ status, size, showsLabel, ...button }: MainProps) {
  const { color, surface } = buttonColors(status, useTheme());
  return (
    <CardButton
      {...button}
      testID={`work-card-primary-${size}`}
      text={showsLabel ? button.label : null}
      textSize={size === 'full' ? 17 : 13}
      color={color}
      style={[size === 'full' ? styles.below : styles.beside, surface]}
    />
  );
}

export function SplitButtons({ onDone, onInvoice }: { onDone: () => void; onInvoice: () => void }) {
  const colors = useTheme();
  return (
    <View style={styles.row}>
      <CardButton
        testID="work-card-done-compact"
        icon="checkmark-circle"
        label={t('jobCard.splitDone')}
        color={colors.white}
        style={[styles.half, { backgroundColor: colors.successStrong }]}
        onPress={onDone}
      />
      <CardButton
        testID="work-card-invoice-compact"
        icon="document-text-outline"
        label={t('phase2.doneAndInvoice')}
        text={t('jobCard.splitInvoice')}
        color={colors.bgCard}
        style={[styles.half, { backgroundColor: colors.primary }]}
        onPress={onInvoice}
      />
    </View>
  );
}

interface ExtraProps {
  hasFailedEmail: boolean;
  onEmailFailedPress?: () => void;
  onTimePress?: () => void;
}

export function ExtraActions({ hasFailedEmail, onEmailFailedPress, onTimePress }: ExtraProps) {
  const { danger, dangerBg, dangerText, primary } = useTheme();
  if (!hasFailedEmail && !onTimePress) return null;
  return (
    <View style={[styles.row, styles.extras]}>
      {hasFailedEmail ? (
        <CardButton
          icon="mail-unread-outline"
          label={t('jobCard.failedToSend')}
          textSize={13}
          color={dangerText}
          style={[styles.chip, { backgroundColor: dangerBg, borderColor: danger }]}
          onPress={onEmailFailedPress}
        />
      ) : null}
      {onTimePress ? (
        <CardButton
          icon="time-outline"
          label={t('autoTime.jobTimes')}
          textSize={13}
          color={primary}
          style={styles.bare}
          onPress={onTimePress}
        />
      ) : null}
    </View>
  );
}

interface ButtonProps {
  icon: IconName;
  label: string;
  /** The text to show in place of `label`; null for none. */
  text?: string | null;
  textSize?: number;
  color: string;
  style: StyleProp<ViewStyle>;
  testID?: string;
  onPress?: () => void;
}

const CardButton = ({ icon, label, text = label, textSize = 15, color, style, ...press }: ButtonProps) => (
  <Pressable
    {...press}
    role="button"
    aria-label={label}
    style={({ pressed }) => [workCardStyles.primaryButton, style, pressed && styles.pressed]}
  >
    <Icon name={icon} size={20} color={color} />
    {text ? <Text style={[styles.text, boldText(textSize), { color }]}>{text}</Text> : null}
  </Pressable>
);

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: Spacing.sm },
  extras: { flexWrap: 'wrap', rowGap: 0, marginTop: Spacing.xs },
  below: { minHeight: 56 },
  // The icon stands above the text, to leave the client's name more room. "Invoiced · view" fits on one line.
  beside: {
    minWidth: 48,
    maxWidth: 106,
    flexDirection: 'column',
    gap: 2,
    paddingVertical: 6,
    paddingHorizontal: 8,
  },
  half: { flex: 1 },
  chip: { gap: 6, paddingHorizontal: 10, borderWidth: 1 },
  bare: { gap: 6, paddingLeft: 0, paddingRight: 10 },
  text: { flexShrink: 1, textAlign: 'center' },
  pressed: { opacity: 0.7 },
});
