import { getCachedMemberPermissions, getCachedRole } from '@/core/identity';

/** Unlike elsewhere, an office member needs the right to see finances for certain, not only no refusal of it. */
export const mayOpenTaxSnapshot = (role: string | null, canSeeFinances: boolean | null): boolean =>
  role === 'admin' || (role === 'office' && canSeeFinances === true);

/** Whether the signed-in member may see a period's tax figures. Ask before each use: rights change. */
export const canOpenTaxSnapshot = (): boolean =>
  mayOpenTaxSnapshot(getCachedRole(), getCachedMemberPermissions().canSeeFinances);
