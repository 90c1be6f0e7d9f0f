import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react';
import {
  Animated,
  type GestureResponderEvent,
  Platform,
  ScrollView,
  type ScrollViewInstance,
  StyleSheet,
  type ViewProps,
  type ViewStyle,
} from 'react-native';
import { itemActions } from '@/app/ui/itemActions';
import { t } from '@/i18n/messages';
import { limitTravel, type Move, moved, dropPlace, shiftOf, sum } from '../drag';

export interface RowDrag {
  /** Where the row would stand if the drag ended now. */
  place: number;
  isDragged: boolean;
  /** Props for the view by which the row is dragged. Give it `HANDLE_STYLE` too. */
  handle: ViewProps;
}

/** Keeps browsers from scrolling while a row is dragged. */
export const HANDLE_STYLE = Platform.select({
  web: { touchAction: 'none', userSelect: 'none', cursor: 'grab' } as object,
}) as ViewStyle | undefined;

const ACTIVATION = 5;
const UNMEASURED_HEIGHT = 80;
/** The list scrolls by itself while the dragged row is this near to the list's edge. */
const EDGE = 24;
const SCROLL_STEP = 8;
const SCROLL_MS = 16;

interface Props<Row> {
  rows: readonly Row[];
  renderRow: (row: Row, drag: RowDrag) => ReactNode;
  onDrop: (order: Row[]) => void;
}

/** A scrolling list whose rows are dragged into a new order by a handle. */
export function DragList<Row extends { id: string }>({ rows, renderRow, onDrop }: Props<Row>) {
  const list = useRef<ScrollViewInstance>(null);
  const [layout] = useState(() => ({ heights: new Map<string, number>(), window: Infinity, offset: 0 }));
  const heights = () => rows.map(({ id }) => layout.heights.get(id) ?? UNMEASURED_HEIGHT);
  const { held, travel, handleOf } = useDrag({
    layout,
    heights,
    scrollTo: (y) => list.current?.scrollTo({ y, animated: false }),
    onDrop: (move) => onDrop(moved(rows, move)),
  });

  const step = (from: number, to: number) => ({
    label: t(to < from ? 'runHeader.moveUp' : 'runHeader.moveDown'),
    onPress: () => onDrop(moved(rows, { from, to })),
  });

  return (
    <ScrollView
      ref={list}
      scrollEnabled={!held}
      scrollEventThrottle={SCROLL_MS}
      onLayout={({ nativeEvent }) => void (layout.window = nativeEvent.layout.height)}
      onScroll={({ nativeEvent }) => {
        // During a drag, `scrollAtEdge` sets the offset, and the list reports it late.
        if (!held) layout.offset = nativeEvent.contentOffset.y;
      }}
    >
      {rows.map((row, place) => {
        const isDragged = held?.from === place;
        const shift = held ? shiftOf(place, held) : 0;
        const translateY = isDragged ? travel : shift * (held?.height ?? 0);
        return (
          <Animated.View
            key={row.id}
            onLayout={({ nativeEvent }) => void layout.heights.set(row.id, nativeEvent.layout.height)}
            style={[isDragged && styles.onTop, { transform: [{ translateY }] }]}
          >
            {renderRow(row, {
              place: isDragged ? held.to : place + shift,
              isDragged,
              handle: {
                ...handleOf(place),
                ...itemActions([
                  place > 0 && step(place, place - 1),
                  place < rows.length - 1 && step(place, place + 1),
                ]),
              },
            })}
          </Animated.View>
        );
      })}
    </ScrollView>
  );
}

interface DragOptions {
  /** The list's own height, and how far it is scrolled. */
  layout: { window: number; offset: number };
  heights: () => number[];
  scrollTo: (offset: number) => void;
  onDrop: (move: Move) => void;
}

function useDrag({ layout, heights, scrollTo, onDrop }: DragOptions) {
  const [held, setHeld] = useState<(Move & { height: number }) | null>(null);
  const [travel] = useState(() => new Animated.Value(0));
  const [finger] = useState(() => ({ from: 0, startY: 0, startOffset: 0, pull: 0, isMoving: false }));
  const distance = () =>
    limitTravel(heights(), finger.from, finger.pull + layout.offset - finger.startOffset);
  const target = () => dropPlace(heights(), finger.from, distance());

  function follow(): void {
    const to = target();
    travel.setValue(distance());
    setHeld((before) => (before && before.to !== to ? { ...before, to } : before));
  }

  const scrollAtEdge = useEffectEvent(() => {
    const all = heights();
    const top = sum(all.slice(0, finger.from)) + distance() - layout.offset;
    const isAtEdge = finger.pull < 0 ? top < EDGE : top + all[finger.from]! > layout.window - EDGE;
    if (!finger.isMoving || !isAtEdge) return;
    const wanted = layout.offset + Math.sign(finger.pull) * SCROLL_STEP;
    layout.offset = Math.max(Math.min(wanted, sum(all) - layout.window), 0);
    scrollTo(layout.offset);
    follow();
  });
  const isHeld = !!held;
  useEffect(() => {
    if (!isHeld) return;
    const timer = setInterval(() => scrollAtEdge(), SCROLL_MS);
    return () => clearInterval(timer);
  }, [isHeld]);

  function letGo(): void {
    // On phones `travel` moves the view without React, which then finds nothing to move back.
    if (held?.to === held?.from) travel.setValue(0);
    setHeld(null);
  }

  const handleOf = (from: number): ViewProps => ({
    onStartShouldSetResponder: () => !held,
    onResponderTerminationRequest: () => false,
    onResponderGrant({ nativeEvent }: GestureResponderEvent) {
      Object.assign(finger, {
        from,
        startY: nativeEvent.pageY,
        startOffset: layout.offset,
        pull: 0,
        isMoving: false,
      });
      travel.setValue(0);
      setHeld({ from, to: from, height: heights()[from]! });
      return true; // keeps Android's own scrolling out
    },
    onResponderMove({ nativeEvent }) {
      finger.pull = nativeEvent.pageY - finger.startY;
      finger.isMoving ||= Math.abs(finger.pull) >= ACTIVATION;
      if (finger.isMoving) follow();
    },
    onResponderRelease() {
      letGo();
      if (finger.isMoving) onDrop({ from, to: target() });
    },
    onResponderTerminate: letGo,
  });

  return { held, travel, handleOf };
}

const styles = StyleSheet.create({ onTop: { zIndex: 1 } });
