import { act, fireEvent, render, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { setCachedUserId, whenAuthCachePersisted } from '@/core/identity';
import { storage } from '@/platform/storage';
import { FirstLoginRoleCard } from './FirstLoginRoleCard';

async function press(name: string) {
  const button = await screen.findByRole('button', { name });
  await act(async () => fireEvent.click(button));
}

test('a new crew member is welcomed until they have read it', async () => {
  setCachedUserId('cora');
  await whenAuthCachePersisted();
  const welcome = () => screen.queryByText('Your run in Tavrel');
  const { unmount } = render(<FirstLoginRoleCard role="crew" />);
  vi.spyOn(storage, 'set').mockRejectedValueOnce(new Error('Full'));
  await press('Got it');
  await press('Got it'); // the card stays, as the first tap couldn't be stored
  expect(welcome()).toBeNull();
  unmount();

  render(<FirstLoginRoleCard role="crew" />);
  render(<FirstLoginRoleCard role="office" />);
  await screen.findByText('Your office in Tavrel');
  expect(welcome()).toBeNull();
});
