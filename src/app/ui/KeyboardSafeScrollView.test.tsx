import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { TextInput } from 'react-native';
import { afterEach, expect, test } from 'vitest';
import { KeyboardSafeScrollView } from './KeyboardSafeScrollView';

afterEach(cleanup);

test('a field keeps the focus when the browser scrolls to it', () => {
  render(
    <KeyboardSafeScrollView testID="form">
      <TextInput />
    </KeyboardSafeScrollView>,
  );
  const field = screen.getByRole('textbox');
  field.focus();
  fireEvent.scroll(screen.getByTestId('form'));
  expect(document.activeElement).toBe(field);
});
