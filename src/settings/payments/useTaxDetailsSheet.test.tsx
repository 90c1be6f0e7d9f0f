import { act, cleanup, fireEvent, render, screen } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend';
import { type } from '../../../tests/support/fields';
import { ownerSettings } from '../../../tests/support/ownerSettings';
import '../../../tests/support/screens';
import { findAndPress, press } from '../../../tests/support/taps';
import { t } from '@/i18n/messages';
import { settingsStore } from '../screen/store';
import { useTaxDetailsSheet } from './useTaxDetailsSheet';

const backend = freshBackend();
const phone = ownerSettings(backend);
afterEach(cleanup);

function Host() {
  const { openTaxDetails, sheet } = useTaxDetailsSheet();
  return (
    <>
      <button type="button" onClick={() => void openTaxDetails()}>
        Open
      </button>
      {sheet}
    </>
  );
}

test('tax details open once all edits are saved, and are loaded when they change', async () => {
  render(
    <>
      <input aria-label="Bank Name" />
      <Host />
    </>,
  );
  const field = screen.getByLabelText('Bank Name');
  field.focus();
  phone.edit({ pay_id: 'olive' });
  const noSave = backend.faults.next({ method: 'PATCH', path: '/rest/v1/profiles' }, 'cut', {
    times: Infinity,
  });
  press('Open');
  await expect.poll(() => phone.toasts).toContain(t('settings.settingsNotSavedBody'));
  expect(screen.queryByRole('radio')).toBeNull();
  // A phone's keyboard would cover the sheet.
  expect(document.activeElement).not.toBe(field);

  noSave.release();
  await act(async () => {});
  press('Open');
  fireEvent.click(await screen.findByRole('radio', { name: /^Yes/ }));
  type('ABN', '51 824 753 556');
  await findAndPress('Save and continue');
  await expect.poll(() => settingsStore().get().profile.business_abn).toBe('51 824 753 556');
  expect(settingsStore().get().profile).toMatchObject({ pay_id: 'olive', is_gst_registered: true });
});
