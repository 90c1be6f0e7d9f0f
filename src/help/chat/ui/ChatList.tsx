import { type ReactNode, useRef } from 'react';
import { ScrollView, StyleSheet, type LayoutChangeEvent, type ScrollViewInstance } from 'react-native';
import { DISMISS_MODE } from '@/app/ui/KeyboardSafeScrollView';
import { Spacing } from '@/app/ui/theme';

export function ChatList({ children }: { children: ReactNode }) {
  const list = useRef<ScrollViewInstance>(null);
  const height = useRef(0);
  const showLatest = () => list.current?.scrollToEnd({ animated: true });

  // The keyboard takes room away, and would hide the message that is being answered. When it leaves, the list stays
  // where it is: dragging the list closes the keyboard, and whoever drags wants to read further up.
  function onResize({ nativeEvent: { layout } }: LayoutChangeEvent) {
    if (layout.height < height.current) showLatest();
    height.current = layout.height;
  }

  return (
    <ScrollView
      ref={list}
      keyboardDismissMode={DISMISS_MODE}
      keyboardShouldPersistTaps="handled"
      onContentSizeChange={showLatest}
      onLayout={onResize}
      style={styles.list}
      contentContainerStyle={styles.content}
    >
      {children}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  list: { flex: 1 },
  content: { gap: Spacing.sm, padding: Spacing.md },
});
