import { getCachedMemberPermissions, getCachedRole } from '@/core/identity';

/** Stricter than elsewhere: refuses office members while their right to see finances isn't known. */
export const mayOpenTaxSnapshot = (role: string | null, canSeeFinances: boolean | null): boolean =>
  role === 'admin' || (role === 'office' && canSeeFinances === true);

/** Whether the signed-in member may see a period's tax figures. Ask before each use: rights change. */
export const canOpenTaxSnapshot = (): boolean =>
  mayOpenTaxSnapshot(getCachedRole(), getCachedMemberPermissions().canSeeFinances);
