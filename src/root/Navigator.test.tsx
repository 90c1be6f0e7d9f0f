import { NavigationContainer } from '@react-navigation/native';
import { act, render } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { navigateFromNotification, navigationRef, openOnTop } from '@/app/navigation/ref';
import { Navigator } from './Navigator';
import { createRoot } from './root';

vi.mock('@/run/home/HomeScreen', () => ({ HomeScreen: () => null }));
vi.mock('@/settings/screen/SettingsScreen', () => ({ SettingsScreen: () => null }));

test('notices of the crew open the home screen once, as links do their screen, and leave what else is open', () => {
  const state = { ...createRoot().get(), authGate: 'allowed', startRoute: 'Home' } as const;
  render(
    <NavigationContainer ref={navigationRef}>
      <Navigator state={state} onPasswordChanged={() => {}} />
    </NavigationContainer>,
  );
  const follow = (name: string) => act(() => navigateFromNotification(name));
  const open = () => navigationRef.getRootState()?.routes.map(({ name }) => name);

  follow('AdminHome');
  follow('AdminHome');
  expect(open()).toEqual(['Home']);
  expect(navigationRef.getCurrentRoute()?.params).toMatchObject({ homeView: 'crew' });
  follow('Settings');
  follow('AdminHome');
  follow('AdminHome');
  expect(open()).toEqual(['Home', 'Settings', 'Home']);

  const tapLink = () => act(() => openOnTop('Settings'));
  tapLink();
  tapLink(); // the second half of a double tap
  expect(open()).toEqual(['Home', 'Settings', 'Home', 'Settings']);
});
