import { act, cleanup, screen } from '@testing-library/react';
import { afterEach, expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { freshPhone } from '../../../tests/support/freshPhone.ts';
import { openRoutes, Stack } from '../../../tests/support/routes.tsx';
import '../../../tests/support/screens.ts';
import { t } from '@/i18n/messages';
import { OperatorSettingsScreen } from './OperatorSettingsScreen';

const phone = freshPhone(freshBackend());
afterEach(cleanup);

test("an office member who is led to the business's settings learns that they are the owner's", async () => {
  await phone.signIn('office');
  const navigation = openRoutes(
    <>
      <Stack.Screen name="Home" component={() => null} />
      <Stack.Screen name="Settings" component={OperatorSettingsScreen} />
    </>,
  );
  const goTo = (section: string) => act(async () => navigation.navigate('Settings', { section }));
  await goTo('profile');
  screen.getByText(t('settings.adminOnlyBody'));
  expect(navigation.getCurrentRoute()?.name).toBe('Home');

  await goTo('language');
  await screen.findByRole('heading', { name: t('settings.language') });
});
