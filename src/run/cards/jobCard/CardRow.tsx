import { type ReactNode, useRef } from 'react';
import type { SwipeableMethods } from 'react-native-gesture-handler/ReanimatedSwipeable';
import type { SharedValue } from 'react-native-reanimated';
import { Colors } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { SlidingRow, type SwipeAction, SwipePanel } from '../swipeRow';
import { type Card, CARD_GAP } from './card';
import { Lifted } from './dragging';
import { timerAction, TimerPanel } from './timerControls';

const TIMER_THRESHOLD = 40;

/** What lies under a card: the timer of an open job; payment, restore and delete of a closed one. */
export function CardRow({ card, children }: { card: Card; children: ReactNode }) {
  const row = useRef<SwipeableMethods>(null);
  if (!card.closed && !card.onStart) return <Lifted card={card}>{children}</Lifted>;

  const closeRow = () => row.current?.close();
  const timer = (progress: SharedValue<number>) => (
    <TimerPanel card={card} progress={progress} closeRow={closeRow} />
  );
  const [left, right] = [leftAction(card), rightAction(card)];
  const panel = (action: SwipeAction | undefined, color: string) =>
    action &&
    ((progress: SharedValue<number>) => (
      <SwipePanel
        large
        action={action}
        color={color}
        progress={progress}
        bottomGap={CARD_GAP}
        beforePress={closeRow}
      />
    ));
  return (
    <SlidingRow
      // Closes the row when the job's status changes, as the actions under the card change too.
      key={card.item.status}
      ref={row}
      actions={card.closed ? [left, right] : [timerAction(card)]}
      renderLeftActions={card.closed ? panel(left, Colors.successStrong) : timer}
      renderRightActions={card.closed ? panel(right, Colors.danger) : timer}
      threshold={card.closed ? undefined : TIMER_THRESHOLD}
    >
      {children}
    </SlidingRow>
  );
}

function leftAction({ status, crew, onMarkPaid, onUncomplete }: Card): SwipeAction | undefined {
  if (status.swipeLeft === 'paid' && !crew && onMarkPaid) {
    return { label: t('term.paid'), icon: 'checkmark-circle', onPress: onMarkPaid };
  }
  if (status.swipeLeft !== 'restore' || !onUncomplete) return undefined;
  return { label: t('common.restore'), icon: 'arrow-undo', onPress: onUncomplete };
}

function rightAction({ status, onDeleteJob }: Card): SwipeAction | undefined {
  if (status.swipeRight !== 'delete' || !onDeleteJob) return undefined;
  return { label: t('common.delete'), icon: 'trash', onPress: onDeleteJob };
}
