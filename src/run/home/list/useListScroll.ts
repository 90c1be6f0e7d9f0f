import { useRef, useState } from 'react';
import type { FlatList, LayoutChangeEvent, NativeScrollEvent, NativeSyntheticEvent } from 'react-native';
import type { ListRow } from './rows';

const SCROLLED_DOWN_AFTER = 150;

/** Follows how far the list is scrolled, and leads back up. */
export function useListScroll() {
  const list = useRef<FlatList<ListRow>>(null);
  const offset = useRef(0);
  const headerHeight = useRef(0);
  const [isScrolledDown, setIsScrolledDown] = useState(false);

  return {
    list,
    isScrolledDown,
    onScroll: (event: NativeSyntheticEvent<NativeScrollEvent>) => {
      offset.current = event.nativeEvent.contentOffset.y;
      setIsScrolledDown(offset.current > SCROLLED_DOWN_AFTER);
    },
    onHeaderLayout: (event: LayoutChangeEvent) => {
      headerHeight.current = event.nativeEvent.layout.height;
    },
    toTop: () => {
      setIsScrolledDown(false);
      list.current?.scrollToOffset({ offset: 0, animated: true });
    },
    /** Scrolls to the first job, for another tab or day. The tabs themselves don't move. */
    toFirstRow: () => {
      if (offset.current <= headerHeight.current) return;
      list.current?.scrollToOffset({ offset: headerHeight.current, animated: false });
    },
  };
}
