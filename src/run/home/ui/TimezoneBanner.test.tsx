import { cleanup, render, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { freshBackend } from '../../../../tests/support/backend.ts';
import { freshPhone } from '../../../../tests/support/freshPhone.ts';
import { people } from '../../../../tests/support/people.ts';
import '../../../../tests/support/screens.ts';
import { findAndPress } from '../../../../tests/support/taps.ts';
import { __registerDialogHost, type DialogHost } from '@/core/dialogs';
import { getCachedTzid, setCachedTzid } from '@/core/identity';
import { TimezoneBanner } from './TimezoneBanner';

const backend = freshBackend();
freshPhone(backend);
afterEach(cleanup);

test('an owner takes the phone’s time zone for the business, once asked', async () => {
  const { db } = backend.regions.AU;
  const zoneOf = async () =>
    (await db.query('select tzid from profiles where id = $1', [people.owner.id])).rows[0].tzid;
  await db.query(`update profiles set tzid = 'America/Chicago' where id = $1`, [people.owner.id]);
  setCachedTzid('America/Chicago');
  const dialog = vi.fn<DialogHost>().mockResolvedValueOnce(false).mockResolvedValue(true);
  onTestFinished(__registerDialogHost(dialog));
  const onChanged = vi.fn();
  render(<TimezoneBanner onChanged={onChanged} />);

  await findAndPress('Use St Johns time');
  await waitFor(() => expect(dialog).toHaveBeenCalledOnce());
  expect(await zoneOf()).toBe('America/Chicago');
  await findAndPress('Use St Johns time');
  await waitFor(() => expect(onChanged).toHaveBeenCalledOnce());
  expect([await zoneOf(), getCachedTzid()]).toEqual(['America/St_Johns', 'America/St_Johns']);

  cleanup();
  setCachedTzid('America/Chicago');
  render(<TimezoneBanner />);
  await screen.findByText('Showing your Chicago schedule');
  expect(screen.queryByRole('button', { name: 'Use St Johns time' })).toBeNull();
});
