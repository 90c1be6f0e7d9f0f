import { useEffect, useRef } from 'react';
import type { LayoutChangeEvent, ScrollViewInstance } from 'react-native';
import { useStableCallback } from '@/app/ui/useStableCallback';

/**
 * The messages lie below all else about the client. When an alert or a notice led to them, the page scrolls to the
 * tabs, and again while it fills, until the first touch. Answers the props of the page, its scroller and its tabs.
 */
export function useMessagesInView(isAsked: boolean, attentionEvent?: string) {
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
