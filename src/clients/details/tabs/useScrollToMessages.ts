import { useEffect, useRef } from 'react';
import type { LayoutChangeEvent, ScrollViewInstance } from 'react-native';
import { useStableCallback } from '@/app/ui/useStableCallback';

/**
 * Scrolls down to the tabs when the page is opened for the client's messages. Scrolls again while the page fills, until
 * the first touch. Returns the props of the page, its scroller and its tabs.
 */
export function useScrollToMessages(isAsked: boolean, attentionEvent?: string) {
  const ref = useRef<ScrollViewInstance>(null);
  const top = useRef(0);
  const isFollowing = useRef(false);

  const follow = useStableCallback(() => {
    if (isFollowing.current) ref.current?.scrollTo({ y: top.current, animated: false });
  });
  useEffect(() => {
    isFollowing.current = isAsked;
    follow();
  }, [isAsked, attentionEvent, follow]);

  return {
    page: { onStartShouldSetResponderCapture: () => (isFollowing.current = false) },
    scroller: { ref, onContentSizeChange: follow },
    tabs: {
      onLayout({ nativeEvent }: LayoutChangeEvent): void {
        top.current = nativeEvent.layout.y;
        follow();
      },
    },
  };
}
