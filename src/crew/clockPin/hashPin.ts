import { sha256 } from '@/platform/hash';

/**
 * The hash that is stored of a member's clock PIN. Never change the label: all stored PINs would be wrong. The user id
 * gives members with the same PIN different hashes.
 */
export const hashPin = (pin: string, userId: string): Promise<string> =>
  sha256(`tavrel-clock-pin:${userId}:${pin}`);
