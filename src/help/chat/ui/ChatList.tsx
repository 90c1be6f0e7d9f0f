import { type ReactNode, useRef } from 'react';
import { ScrollView, StyleSheet, type ScrollViewInstance } from 'react-native';
import { DISMISS_MODE } from '@/app/ui/KeyboardSafeScrollView';
import { Spacing } from '@/app/ui/theme';

export function ChatList({ children }: { children: ReactNode }) {
  const list = useRef<ScrollViewInstance>(null);
  return (
    <ScrollView
      ref={list}
      keyboardDismissMode={DISMISS_MODE}
      keyboardShouldPersistTaps="handled"
      onContentSizeChange={() => list.current?.scrollToEnd({ animated: true })}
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
