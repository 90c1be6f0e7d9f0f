import type { CrashService } from './types';

export const crashService: CrashService | null = null;
