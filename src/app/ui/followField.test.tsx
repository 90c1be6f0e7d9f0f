import { act, render } from '@testing-library/react';
import { type Ref, useImperativeHandle } from 'react';
import type { ScrollViewProps } from 'react-native';
import { expect, test, vi } from 'vitest';
import { watchKeyboard } from '@/platform/keyboard';
import { FieldScrollView } from './KeyboardSafeScrollView';

const phone = vi.hoisted(() => ({
  content: {} as ScrollViewProps,
  scrollTo: vi.fn(),
  /** The field in use, from the screen's top. */
  field: { top: 250, height: 50 },
}));

vi.mock('react-native', async (original) => ({
  ...(await original<object>()),
  Platform: { OS: 'ios' },
  ScrollView(props: ScrollViewProps & { ref: Ref<unknown> }) {
    phone.content = props;
    const view = { measureInWindow: (tell: (...box: number[]) => void) => tell(0, 100, 300, 300) };
    useImperativeHandle(props.ref, () => ({ scrollTo: phone.scrollTo, getNativeScrollRef: () => view }));
    return null;
  },
}));
vi.mock('@/platform/keyboard', () => {
  const field = {
    measureInWindow: (tell: (...box: number[]) => void) => tell(0, phone.field.top, 300, phone.field.height),
  };
  return { watchKeyboard: vi.fn(() => vi.fn()), getFocusedField: () => field };
});

test('an iPhone follows a field that grows, not one that is pushed down by what a tap above it has opened', () => {
  vi.useFakeTimers();
  render(<FieldScrollView />);
  const grow = (height: number) => phone.content.onContentSizeChange!(300, height);
  grow(600);
  act(() => vi.mocked(watchKeyboard).mock.calls.forEach(([tell]) => tell({ phase: 'shown', top: 400 })));
  act(() => void vi.advanceTimersByTime(1000));

  phone.field = { top: 450, height: 50 };
  grow(800);
  expect(phone.scrollTo).not.toHaveBeenCalled();

  phone.field = { top: 340, height: 72 };
  grow(822);
  expect(phone.scrollTo).toHaveBeenCalledWith({ y: 32, animated: true });
});
