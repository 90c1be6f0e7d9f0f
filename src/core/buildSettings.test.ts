import { expect, test, vi } from 'vitest';
import { appSettings } from '../../local/addresses.ts';
import { buildSettings } from './buildSettings';

test('each setting has its own value, and a missing one is named', () => {
  const keys = (region: string) => ({ secret: '', anonKey: `key ${region}`, serviceRoleKey: '' });
  const given = appSettings({ AU: keys('AU'), US: keys('US'), UK: keys('UK') });
  for (const [name, value] of Object.entries(given)) vi.stubEnv(name, value);

  expect(buildSettings.AU()).toEqual({ url: 'http://localhost:4601', anonKey: 'key AU' });
  expect(buildSettings.US()).toEqual({ url: 'http://localhost:4602', anonKey: 'key US' });
  expect(buildSettings.UK()).toEqual({ url: 'http://localhost:4603', anonKey: 'key UK' });
  expect(buildSettings.siteUrl()).toBe('http://localhost:4600');

  vi.stubEnv('EXPO_PUBLIC_UK_URL', '');
  expect(() => buildSettings.UK()).toThrow('EXPO_PUBLIC_UK_URL');
  vi.unstubAllEnvs();
});
