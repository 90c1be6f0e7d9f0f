/*
 * Mounts the hook for a wizard with a preset client, ends that wizard in one of two ways, and
 * checks whether its stored draft is still there.
 */
import { renderHook } from '@testing-library/react';
import { expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { aWizard } from '../../../tests/support/wizard.ts';
import { loadQuickAddDraft } from '../records/draft';
import { savesEnded } from '../saving';
import { useOpening } from './useOpening';

freshPhone(freshBackend());

test.each([
  ['closing the wizard removes its draft', 'hide', false],
  ['a screen that goes from under it, as when the session ends, leaves the draft', 'abandon', true],
] as const)('%s', async (_case, end, isKept) => {
  const w = aWizard({}, { initialClient: { id: crypto.randomUUID(), name: 'Rae' } });
  const { unmount } = renderHook(() => useOpening(w));
  // Without this wait, the case that expects no draft could pass because none had been written
  // yet.
  await expect.poll(loadQuickAddDraft).toMatchObject({ client: { name: 'Rae' } });

  w[end]();
  unmount();
  await savesEnded();
  expect(!!(await loadQuickAddDraft())).toBe(isKept);
});
