import { fireEvent, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { showAlert } from '.';

test('answers the chosen button, or null when dismissed, and goes', async () => {
  const answer = showAlert('Delete the job?', 'It is gone for good.', [{ text: 'Keep' }, { text: 'Delete' }]);
  fireEvent.click(screen.getByRole('button', { name: 'Delete' }));
  expect(await answer).toBe(1);

  const dismissed = showAlert('Saved');
  screen.getByRole<HTMLDialogElement>('alertdialog', { name: 'Saved' }).close();
  expect(await dismissed).toBeNull();
  expect(screen.queryByRole('alertdialog')).toBeNull();
});
