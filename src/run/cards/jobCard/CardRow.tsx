import { type ReactNode, useRef } from 'react';
import { Pressable, StyleSheet, Text } from 'react-native';
import Swipeable, { type SwipeableMethods } from 'react-native-gesture-handler/ReanimatedSwipeable';
import { Icon } from '@/app/ui/Icon';
import { boldText, Colors, Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { cancelPress } from '@/platform/drag';
import { PANEL_RADIUS, type SwipeAction } from '../swipeRow';
import { type Card, CARD_GAP } from './card';
import { Lifted } from './dragging';
import { TimerPanel } from './timerControls';

const TIMER_THRESHOLD = 40;

/** What lies under a card: the timer of an open job; payment, restore and delete of a closed one. */
export function CardRow({ card, children }: { card: Card; children: ReactNode }) {
  const row = useRef<SwipeableMethods>(null);
  if (!card.closed && !card.onStart) return <Lifted card={card}>{children}</Lifted>;

  const closeRow = () => row.current?.close();
  const timer = () => <TimerPanel card={card} closeRow={closeRow} />;
  const panelOf = (action?: SwipeAction) =>
    action && (() => <ActionPanel action={action} closeRow={closeRow} />);
  const threshold = card.closed ? undefined : TIMER_THRESHOLD;
  return (
    <Swipeable
      // A row that is open when its job closes would stay aside, over other actions or none.
      key={card.item.status}
      ref={row}
      renderLeftActions={card.closed ? panelOf(leftAction(card)) : timer}
      renderRightActions={card.closed ? panelOf(rightAction(card)) : timer}
      leftThreshold={threshold}
      rightThreshold={threshold}
      overshootLeft={false}
      overshootRight={false}
      onSwipeableOpenStartDrag={cancelPress}
      onSwipeableCloseStartDrag={cancelPress}
    >
      {children}
    </Swipeable>
  );
}

function leftAction({ status, crew, onMarkPaid, onUncomplete }: Card): SwipeAction | undefined {
  const color = Colors.success;
  if (status.swipeLeft === 'paid' && !crew && onMarkPaid) {
    return { label: t('term.paid'), icon: 'checkmark-circle', color, onPress: onMarkPaid };
  }
  if (status.swipeLeft !== 'restore' || !onUncomplete) return undefined;
  return { label: t('common.restore'), icon: 'arrow-undo', color, onPress: onUncomplete };
}

function rightAction({ status, onDeleteJob }: Card): SwipeAction | undefined {
  if (status.swipeRight !== 'delete' || !onDeleteJob) return undefined;
  return { label: t('common.delete'), icon: 'trash', color: Colors.danger, onPress: onDeleteJob };
}

function ActionPanel({ action, closeRow }: { action: SwipeAction; closeRow: () => void }) {
  function press(): void {
    closeRow();
    action.onPress();
  }

  return (
    <Pressable
      role="button"
      aria-label={action.label}
      onPress={press}
      style={[styles.panel, { backgroundColor: action.color }]}
    >
      <Icon name={action.icon} size={24} color={Colors.white} />
      <Text style={styles.label}>{action.label}</Text>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  panel: {
    marginBottom: CARD_GAP,
    width: 84,
    alignItems: 'center',
    justifyContent: 'center',
    gap: Spacing.xs,
    borderRadius: PANEL_RADIUS,
  },
  label: { ...boldText(15), textAlign: 'center', color: Colors.white },
});
