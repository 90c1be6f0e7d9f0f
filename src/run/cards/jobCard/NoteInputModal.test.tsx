import { fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { NoteInputModal } from './NoteInputModal';

const field = () => screen.getByRole<HTMLTextAreaElement>('textbox');
const type = (value: string) => fireEvent.change(field(), { target: { value } });

test('the note is handed on as typed, and then the sheet closes', () => {
  const heard: string[] = [];
  render(
    <NoteInputModal
      visible
      initialValue=""
      clientName="Ann"
      onSave={(text) => heard.push(text)}
      onClose={() => heard.push('closed')}
    />,
  );
  expect(screen.getByRole('heading').textContent).toBe('Job Note · Ann');
  type('  ');
  fireEvent.click(screen.getByRole('button', { name: 'SAVE' }));
  expect(heard).toEqual(['  ', 'closed']);
});

test('what was typed before a cancel does not come back, and a changed note is shown', () => {
  const [onSave, onClose] = [vi.fn(), vi.fn()];
  const sheet = (visible: boolean, initialValue = 'Side gate') => (
    <NoteInputModal {...{ visible, initialValue, onSave, onClose }} />
  );
  const { rerender } = render(sheet(true));
  type('Dog');
  fireEvent.click(screen.getByRole('button', { name: 'Cancel' }));
  expect([onSave.mock.calls.length, onClose.mock.calls.length]).toEqual([0, 1]);
  rerender(sheet(false));
  rerender(sheet(true));
  expect(field().value).toBe('Side gate');
  rerender(sheet(true, 'Back gate'));
  expect(field().value).toBe('Back gate');
  type('Back gate, dog');
  rerender(sheet(true, 'Key under the pot'));
  fireEvent.click(screen.getByRole('button', { name: 'SAVE' }));
  expect(onSave).toHaveBeenCalledWith('Back gate, dog', 'Back gate');
});
