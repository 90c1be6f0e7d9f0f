import 'fake-indexeddb/auto';
import { fireEvent, screen, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { signInApp } from '../../tests/support/app.ts';
import { freshBackend } from '../../tests/support/backend.ts';
import { people } from '../../tests/support/people.ts';
import { phone } from '../../tests/support/pushPhone.ts';
import { openRoutes, Stack } from '../../tests/support/routes.tsx';
import '../../tests/support/screens.ts';
import { press } from '../../tests/support/taps.ts';
import { ResetPasswordScreen } from './ResetPasswordScreen';

vi.mock('@/platform/push', () => import('../../tests/support/pushPhone.ts'));

const backend = freshBackend();

test.each([
  ['granted', [phone.token]],
  ['refused', []],
] as const)(
  'a change of password ends the notices on a lost phone, also if they are %s on this one',
  async (permission, expected) => {
    vi.stubEnv('EXPO_PUBLIC_PUSH_PROJECT_ID', 'project');
    phone.permission = permission;
    const { db } = backend.regions.AU;
    await signInApp(backend, 'owner');
    const lost = ['ExponentPushToken[lost]', people.owner.id];
    await db.query('update profiles set push_token = $1 where id = $2', lost);

    openRoutes(
      <Stack.Screen name="ResetPassword">{() => <ResetPasswordScreen onComplete={() => {}} />}</Stack.Screen>,
    );
    for (const label of ['New password', 'Confirm password']) {
      fireEvent.change(screen.getByLabelText(label), { target: { value: `${permission}-2030` } });
    }
    press('UPDATE PASSWORD');
    await screen.findByText('Password Updated');
    await waitFor(async () => {
      const { rows } = await db.query<{ token: string }>('select token from push_tokens');
      expect(rows.map(({ token }) => token)).toEqual(expected);
    });
  },
);
