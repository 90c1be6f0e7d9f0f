import {
  ActivityIndicator,
  Pressable,
  type StyleProp,
  StyleSheet,
  Text,
  View,
  type ViewStyle,
} from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { boldText, Colors, Spacing } from '@/app/ui/theme';
import { logger } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { workCardStyles } from '../cardFrame';
import type { CardAction } from '../cardStatus';
import { SplitActionButton } from '../swipeRow';
import { buttonColor } from '../workCardColors';
import type { Card } from './card';
import type { MainAction } from './useMainAction';

interface Props {
  card: Card;
  main: MainAction;
  onCamera: () => void;
}

const ICONS: Partial<Record<CardAction, IconName>> = {
  restore: 'arrow-undo',
  view_invoice: 'receipt-outline',
  charge: 'flash',
};

const doneLabel = () => t('term.done').toUpperCase();

/** The buttons for the job's next step. */
export function CardFooter(props: Props) {
  const { action, crew, closed, status } = props.card;
  const { press, pressInvoice, isCharging } = props.main;
  if (!action || !press) return null;
  if (crew) return <CrewFooter {...props} onPress={press} />;
  if (action === 'done') {
    return <FooterButton label={doneLabel()} icon="checkmark" color={Colors.black} onPress={press} />;
  }
  if (pressInvoice) return <SplitActionButton onDone={press} onInvoice={pressInvoice} />;
  if (!closed || !status.primaryLabel) return null;
  return (
    <FooterButton
      label={status.primaryLabel}
      icon={ICONS[action] ?? 'document-text-outline'}
      color={buttonColor(status.primaryTone ?? 'green', Colors)}
      outlined={status.primaryOutline}
      busy={isCharging}
      onPress={press}
      style={styles.lesser}
    />
  );
}

function CrewFooter({ card, onCamera, onPress }: Props & { onPress: () => void }) {
  const plain = { color: Colors.textSecondary, outlined: true };
  if (card.closed) {
    if (!card.onUncomplete) return null;
    return (
      <FooterButton
        {...plain}
        label={t('jobCard.crewUndo')}
        icon="arrow-undo"
        onPress={onPress}
        style={styles.lesser}
      />
    );
  }

  function openCamera(): void {
    logger.logEvent('crew_footer_camera_pressed', { itemId: card.item.id });
    onCamera();
  }

  return (
    <View style={styles.row}>
      <FooterButton
        label={doneLabel()}
        icon="checkmark"
        color={Colors.successStrong}
        onPress={onPress}
        style={styles.wide}
      />
      <FooterButton {...plain} label={t('jobCard.crewPhoto')} icon="camera-outline" onPress={openCamera} />
    </View>
  );
}

interface ButtonProps {
  label: string;
  icon: IconName;
  color: string;
  outlined?: boolean;
  busy?: boolean;
  onPress: () => void;
  style?: StyleProp<ViewStyle>;
}

function FooterButton({ label, icon, color, outlined, busy, onPress, style }: ButtonProps) {
  const ink = outlined ? color : Colors.white;
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-busy={busy}
      onPress={onPress}
      style={({ pressed }) => [
        workCardStyles.primaryButton,
        styles.button,
        { borderColor: color, backgroundColor: outlined ? Colors.white : color },
        (pressed || busy) && styles.dimmed,
        style,
      ]}
    >
      {busy ? <ActivityIndicator color={ink} /> : <Icon name={icon} size={20} color={ink} />}
      <Text style={[styles.label, { color: ink }]}>{label}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: Spacing.sm },
  button: { minHeight: 56, borderWidth: 1.5 },
  lesser: { minHeight: 48 },
  wide: { flex: 1 },
  dimmed: { opacity: 0.7 },
  label: { flexShrink: 1, ...boldText(17), textAlign: 'center' },
});
