import * as device from 'expo-local-authentication';
import { expect, test, vi } from 'vitest';
import { __registerDialogHost } from '@/core/dialogs';
import { confirmCharge } from './confirmCharge';

// The phone's version of the check, on a fake device.
vi.mock('@/platform/biometrics', () => vi.importActual('@/platform/biometrics/index.ts'));
vi.mock('expo-local-authentication', () => ({
  SecurityLevel: { NONE: 0, SECRET: 1 },
  hasHardwareAsync: async () => true,
  isEnrolledAsync: async () => false,
  getEnrolledLevelAsync: vi.fn(),
  authenticateAsync: vi.fn(),
}));

const { NONE, SECRET } = device.SecurityLevel;

test.each([
  ['a code is enough', SECRET, async () => ({ success: true }) as const, true, 0],
  [
    'a cancelled check is a no',
    SECRET,
    async () => ({ success: false, error: 'user_cancel' }) as const,
    false,
    0,
  ],
  ['without a lock it asks', NONE, async () => ({ success: false, error: 'not_enrolled' }) as const, true, 1],
  ['when the device fails it asks', SECRET, () => Promise.reject(new Error('No activity')), true, 1],
])('%s', async (_case, level, authenticate, isConfirmed, questions) => {
  vi.mocked(device.getEnrolledLevelAsync).mockResolvedValue(level);
  vi.mocked(device.authenticateAsync).mockImplementation(authenticate);
  const ask = vi.fn(async () => true);
  __registerDialogHost(ask);
  expect(await confirmCharge()).toBe(isConfirmed);
  expect(ask).toHaveBeenCalledTimes(questions);
});
