import {
  authenticateAsync,
  getEnrolledLevelAsync,
  hasHardwareAsync,
  isEnrolledAsync,
  SecurityLevel,
} from 'expo-local-authentication';
import type { CheckDeviceOwner } from './types';

export const checkDeviceOwner: CheckDeviceOwner = async ({ prompt, cancel }) => {
  const [hasReader, isEnrolled, level] = await Promise.all([
    hasHardwareAsync(),
    isEnrolledAsync(),
    getEnrolledLevelAsync(),
  ]);
  if (!(hasReader && isEnrolled) && level === SecurityLevel.NONE) return 'unavailable';
  const { success } = await authenticateAsync({
    promptMessage: prompt,
    cancelLabel: cancel,
    disableDeviceFallback: false,
  });
  return success ? 'passed' : 'failed';
};
