import { useRef } from 'react';
import type { NativeScrollEvent, NativeSyntheticEvent, ScrollViewInstance, ViewInstance } from 'react-native';
import { laterChecks } from '@/app/ui/laterChecks';

/** How long the layout may still move before the screen scrolls. */
const SETTLING_MS = 80;
const ROOM_ABOVE = 12;

/** Scrolls to named views of a screen. */
export function useScrollPlaces<Name extends string>() {
  const scrollView = useRef<ScrollViewInstance>(null);
  const offset = useRef(0);
  const places = useRef<Partial<Record<Name, ViewInstance | null>>>({});

  function show(name: Name): void {
    const scroller = scrollView.current;
    const view = scroller?.getNativeScrollRef();
    places.current[name]?.measureInWindow((_x, placeTop) =>
      view?.measureInWindow((_viewX, viewTop) => {
        const y = Math.max(0, offset.current + placeTop - viewTop - ROOM_ABOVE);
        scroller?.scrollTo({ y, animated: true });
      }),
    );
  }

  return {
    /** Props for the scroll view. */
    scrolling: {
      ref: scrollView,
      scrollEventThrottle: 16,
      onScroll: ({ nativeEvent }: NativeSyntheticEvent<NativeScrollEvent>) => {
        offset.current = nativeEvent.contentOffset.y;
      },
    },
    /** For the `ref` of the view that has this name. */
    at: (name: Name) => (view: ViewInstance | null) => void (places.current[name] = view),
    /** Returns a function that cancels the scrolling. */
    scrollTo: (name: Name) => {
      const checks = laterChecks();
      checks.after([SETTLING_MS], () => checks.atNextFrame(() => show(name)));
      return () => checks.cancel();
    },
  };
}
