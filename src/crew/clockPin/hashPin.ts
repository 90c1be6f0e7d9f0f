import { sha256 } from '@/platform/hash';

/**
 * What is stored of a member's clock PIN. Every phone must get the same for the same PIN, so the label never changes:
 * with another one, all stored PINs would be wrong. With the user id in it, no two members have the same.
 */
export const hashPin = (pin: string, userId: string): Promise<string> =>
  sha256(`tavrel-clock-pin:${userId}:${pin}`);
