/*
 * Plays the owner and other members using the list of message texts and its editor, through what
 * the screen shows. `Host` keeps the saved wordings as a parent screen would, and the `save` mock
 * decides whether a save succeeds: null means success, a text is the error to show. The tests
 * cover inserting placeholders, when null is saved in place of a text, what a failed save leaves
 * behind, and the read-only view.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react';
import { type ComponentProps, useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { field, type } from '../../../../tests/support/fields.ts';
import '../../../../tests/support/screens.ts';
import { isOff, press } from '../../../../tests/support/taps.ts';
import { __registerToastHost } from '@/core/dialogs';
import type { MessageTemplateMap } from '../../../../supabase/functions/_shared/templates/templateTypes';
import { MessageTemplatesSection } from './MessageTemplatesSection';

type Props = ComponentProps<typeof MessageTemplatesSection>;

const FIELD = 'Write your message';
const toasts: string[] = [];
const save = vi.fn<Props['onSave']>();

beforeEach(() => {
  toasts.length = 0;
  // Catches the toasts as plain texts, since no real toast host is rendered.
  __registerToastHost(({ message }) => toasts.push(message));
  save.mockReset().mockResolvedValue(null);
});
afterEach(cleanup);

/** Shows saved wordings in the section. */
function Host({ templates: stored, ...props }: Partial<Props>) {
  // Kept in state so that a saved wording comes back as a prop and changes its row.
  const [templates, setTemplates] = useState<MessageTemplateMap>(stored ?? {});
  return (
    <MessageTemplatesSection
      ready
      canEdit
      businessName="Fern & Co"
      country="AU"
      {...props}
      templates={templates}
      onSave={async (key, text) => {
        // As with a real backend, the wordings change only after a successful save. Null is stored
        // as undefined, which makes the row show the standard text again.
        const failure = await save(key, text);
        if (!failure) setTemplates({ ...templates, [key]: text ?? undefined });
        return failure;
      }}
    />
  );
}

const closed = () => waitFor(() => expect(screen.queryByRole('dialog')).toBeNull());

test('a chip takes the place of the selected word, and the wording is saved and shown', async () => {
  render(<Host />);
  press(/^Coming tomorrow *Default/);
  type(FIELD, 'See you someday, ok');
  // Characters 8 to 15 are "someday". The select event is what tells the editor of the new
  // selection.
  field(FIELD).setSelectionRange(8, 15);
  fireEvent.select(field(FIELD));
  press('+ Day');
  expect(field(FIELD).value).toBe('See you {day}, ok');
  // Lands right behind `{day}`, because the first chip moved the caret there.
  press('+ Service');
  expect(field(FIELD).value).toBe('See you {day}{service}, ok');

  // The blanks at both ends are trimmed before saving. `{amount}` is saved as typed, but warned
  // about and left out of the row's preview.
  type(FIELD, ' See you {day}, {amount} ok ');
  screen.getByText('Can’t be filled in this message, so it’s left out: {amount}');
  press('Save message');
  await closed();
  expect(save).toHaveBeenCalledExactlyOnceWith('day_before', 'See you {day}, {amount} ok');
  // Polled, because the toast appears only some time after the sheet has closed.
  await expect.poll(() => toasts).toEqual(['Message saved']);
  press(/^Coming tomorrow *Custom *See you Thursday, ok$/);
});

test.each([
  ['nothing', ''],
  ['the standard wording with blanks around it', ' Hi {client_first_name}, coming tomorrow. '],
])('saving %s brings the standard wording back', async (_case, typed) => {
  render(<Host templates={{ day_before: 'Own words' }} />);
  press(/^Coming tomorrow *Custom/);
  // Both inputs mean "no wording of our own", so null is saved rather than a copy that would no
  // longer follow the standard text.
  type(FIELD, typed);
  press('Save message');
  await closed();
  expect(save).toHaveBeenCalledExactlyOnceWith('day_before', null);
  await expect.poll(() => toasts).toEqual(['Back to the standard wording']);
});

test('an unchanged text isn’t saved', async () => {
  render(<Host />);
  press(/^AutoPay invite/);
  press('Save message');
  await closed();
  expect(save).not.toHaveBeenCalled();
});

test('a failed save keeps the text and says why; it may have arrived, so going back is saved too', async () => {
  // Fails once only; the second save gets the null set in `beforeEach`.
  save.mockResolvedValueOnce('No signal');
  render(<Host />);
  press(/^AutoPay invite/);
  const standard = field(FIELD).value;
  type(FIELD, 'Own words');
  press('Save message');
  await screen.findByText('No signal');
  expect(field(FIELD).value).toBe('Own words');

  press('Reset to default');
  expect([field(FIELD).value, screen.queryByText('No signal')]).toEqual([standard, null]);
  press('Save message');
  await closed();
  // Nothing was stored as far as the editor knows, so null equals the old wording. It is sent only
  // because the failed save may have arrived.
  expect(save).toHaveBeenLastCalledWith('autopay_setup', null);
});

test.each([
  ['who is not the owner', { canEdit: false }, /^Only the business owner/],
  ['whose backend can’t store them', { ready: false }, /^Custom messages switch on/],
])('a member %s can only read the texts', async (_case, props, warning) => {
  render(<Host {...props} />);
  screen.getByText(warning);
  press(/^Invoice *Default/);
  expect(field(FIELD).readOnly).toBe(true);
  // Cancel is the one that stays on, so that a reader can leave the sheet.
  expect(['+ Amount', 'Save message', 'Reset to default', 'Cancel'].map((name) => isOff(name))).toEqual([
    true,
    true,
    true,
    false,
  ]);
  press('Cancel');
  await closed();
});
