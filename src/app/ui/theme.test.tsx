import { act, fireEvent, render, screen } from '@testing-library/react';
import { Appearance, Text } from 'react-native';
import { beforeEach, expect, test, vi } from 'vitest';
import { storage } from '@/platform/storage';
import {
  dark,
  light,
  ThemeProvider,
  useTheme,
  useThemedStyles,
  useThemePreference,
  withLightTheme,
  type ThemePalette,
} from './theme';

const makeStyles = (colors: ThemePalette) => ({ text: { color: colors.textPrimary } });
const madeStyles = new Set();

function Swatch() {
  const colors = useTheme();
  const { preference, setPreference } = useThemePreference();
  madeStyles.add(useThemedStyles(makeStyles));
  const name = colors === light ? 'light' : colors === dark ? 'dark' : 'unknown';
  return <Text onPress={() => setPreference('dark')}>{`${name}, ${preference} preferred`}</Text>;
}
const LightSwatch = withLightTheme(Swatch);

let phone: { is: (scheme: 'light' | 'dark') => void };
beforeEach(() => {
  const listeners = new Set<(change: { colorScheme: 'light' | 'dark' }) => void>();
  vi.spyOn(Appearance, 'getColorScheme').mockReturnValue('dark');
  vi.spyOn(Appearance, 'addChangeListener').mockImplementation((listener) => {
    listeners.add(listener);
    return { remove: () => listeners.delete(listener) } as never;
  });
  phone = { is: (colorScheme) => act(() => listeners.forEach((tell) => tell({ colorScheme }))) };
});

test('stays light while the dark theme is off, whatever was or is chosen', async () => {
  await storage.set('theme_pref', 'dark');
  render(
    <ThemeProvider>
      <Swatch />
    </ThemeProvider>,
  );
  await act(() => storage.get('theme_pref'));
  fireEvent.click(screen.getByText('light, light preferred'));
  screen.getByText('light, light preferred');
  await vi.waitFor(async () => expect(await storage.get('theme_pref')).toBe('light'));
});

test('follows the phone or the choice, except on screens that are light alone', async () => {
  await storage.set('theme_pref', 'system');
  const { unmount } = render(
    <ThemeProvider isDarkEnabled>
      <Swatch />
      <Swatch />
      <LightSwatch />
    </ThemeProvider>,
  );
  await screen.findAllByText('dark, system preferred');
  screen.getByText('light, system preferred');

  phone.is('light');
  fireEvent.click(screen.getAllByText('light, system preferred')[0]!);
  expect(screen.getAllByText('dark, dark preferred')).toHaveLength(2);
  expect(madeStyles.size).toBe(2);

  unmount();
  render(
    <ThemeProvider isDarkEnabled>
      <Swatch />
    </ThemeProvider>,
  );
  await screen.findByText('dark, dark preferred');
});
