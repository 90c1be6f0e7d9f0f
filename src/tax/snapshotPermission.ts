import { getCachedMemberPermissions, getCachedRole } from '@/core/identity';

/** Stricter than elsewhere: while an office member's right to see finances isn't known, they may not. */
export const mayOpenTaxSnapshot = (role: string | null, canSeeFinances: boolean | null): boolean =>
  role === 'admin' || (role === 'office' && canSeeFinances === true);

/** Whether the signed-in member may see a period's tax figures. Ask before each use: rights change. */
export const canOpenTaxSnapshot = (): boolean =>
  mayOpenTaxSnapshot(getCachedRole(), getCachedMemberPermissions().canSeeFinances);
