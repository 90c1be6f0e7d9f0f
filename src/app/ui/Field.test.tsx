import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { Field } from './Field';

test('a text that is longer than the field takes by now is not cut off', () => {
  const { rerender } = render(<Field label="Notes" maxLength={6} value="Gate 5528" />);
  expect(screen.getByLabelText('Notes')).toHaveProperty('maxLength', 9);
  rerender(<Field label="Notes" maxLength={6} value="Gate" />);
  expect(screen.getByLabelText('Notes')).toHaveProperty('maxLength', 6);
});

test('the label that stood in the place of the text is kept above it', () => {
  const { rerender } = render(<Field keepsLabel label="BSB" value="" />);
  expect(screen.queryByText('BSB')).toBeNull();
  rerender(<Field keepsLabel label="BSB" value="062-000" />);
  screen.getByText('BSB');
});
