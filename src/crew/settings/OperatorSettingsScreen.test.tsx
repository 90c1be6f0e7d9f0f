import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { act, cleanup, render, screen } from '@testing-library/react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { afterEach, expect, test } from 'vitest';
import { freshBackend } from '../../../tests/support/backend.ts';
import { offlinePhone } from '../../../tests/support/offlinePhone.ts';
import { phoneFrame } from '../../../tests/support/phoneFrame.ts';
import '../../../tests/support/screens.ts';
import { MenuProvider } from '@/app/menu/menu';
import { navigationRef } from '@/app/navigation/ref';
import type { Routes } from '@/app/navigation/routes';
import { t } from '@/i18n/messages';
import { OperatorSettingsScreen } from './OperatorSettingsScreen';

const phone = offlinePhone(freshBackend());
afterEach(cleanup);

const Stack = createNativeStackNavigator<Routes>();

test("an office member who is led to the business's settings learns that they are the owner's", async () => {
  await phone.signIn('office');
  render(
    <SafeAreaProvider initialMetrics={phoneFrame}>
      <MenuProvider>
        <NavigationContainer ref={navigationRef} documentTitle={{ enabled: false }}>
          <Stack.Navigator screenOptions={{ headerShown: false }}>
            <Stack.Screen name="Home" component={() => null} />
            <Stack.Screen name="Settings" component={OperatorSettingsScreen} />
          </Stack.Navigator>
        </NavigationContainer>
      </MenuProvider>
    </SafeAreaProvider>,
  );
  const goTo = (section: string) => act(async () => navigationRef.navigate('Settings', { section }));
  await goTo('profile');
  expect(phone.toasts).toEqual([t('settings.adminOnlyBody')]);
  expect(navigationRef.getCurrentRoute()?.name).toBe('Home');

  await goTo('language');
  await screen.findByRole('heading', { name: t('settings.language') });
});
