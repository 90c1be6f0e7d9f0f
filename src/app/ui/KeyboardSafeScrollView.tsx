import { useEffect, useRef, useState } from 'react';
import { ScrollView, StyleSheet, type ScrollViewInstance, type ScrollViewProps } from 'react-native';
import { getFocusedField, watchKeyboard } from '@/platform/keyboard';
import { KeyboardSafeView } from './KeyboardSafeView';
import { offsetToShow } from './keyboardGeometry';
import { laterChecks } from './laterChecks';

/** Fills its parent, and brings the field in use into view when the keyboard opens. */
export function KeyboardSafeScrollView({ style, onScroll, ...props }: ScrollViewProps) {
  const scrollView = useRef<ScrollViewInstance>(null);
  const offset = useRef(0);
  const [checks] = useState(laterChecks);

  useEffect(() => {
    const stop = watchKeyboard(({ phase }) => {
      if (phase === 'moved') return;
      checks.cancel();
      if (phase === 'hidden') return;
      const check = () => showFocusedField(scrollView.current, offset.current);
      checks.atNextFrame(() => checks.atNextFrame(() => checks.after([40], check)));
      checks.after([180, 400, 750], check);
    });
    return () => {
      checks.cancel();
      stop();
    };
  }, [checks]);

  return (
    <KeyboardSafeView>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        keyboardDismissMode="on-drag"
        scrollEventThrottle={16}
        {...props}
        ref={scrollView}
        onScroll={(event) => {
          offset.current = event.nativeEvent.contentOffset.y;
          onScroll?.(event);
        }}
        style={[styles.fill, style]}
      />
    </KeyboardSafeView>
  );
}

function showFocusedField(scrollView: ScrollViewInstance | null, offset: number): void {
  const view = scrollView?.getNativeScrollRef();
  getFocusedField()?.measureInWindow((_x, fieldTop, _width, fieldHeight) =>
    view?.measureInWindow((_viewX, viewTop, _viewWidth, viewHeight) => {
      const field = { top: fieldTop, height: fieldHeight };
      const y = offsetToShow(field, { top: viewTop, height: viewHeight }, offset);
      if (y !== null) scrollView?.scrollTo({ y, animated: true });
    }),
  );
}

const styles = StyleSheet.create({ fill: { flex: 1 } });
