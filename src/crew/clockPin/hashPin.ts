import { sha256 } from '@/platform/hash';

/**
 * Never change `tavrel-clock-pin`: no stored PIN would match any more. The user id gives members with the same PIN
 * different hashes.
 */
export const hashPin = (pin: string, userId: string): Promise<string> =>
  sha256(`tavrel-clock-pin:${userId}:${pin}`);
