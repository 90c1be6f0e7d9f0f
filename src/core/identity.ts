import { storage } from '@/platform/storage';
import { isRecord } from '../../supabase/functions/_shared/isRecord';
import { isUnsetTzid } from '../../supabase/functions/_shared/unsetZone';
import { createListeners } from './store';

// Who is signed in, and what every screen must know of that member before the backend can answer. Kept
// on the device too, for the next start and for work that the system wakes in the background.

const KEY = 'tavrel_auth_cache';

// A field of a wrong type counts as missing. The record's other fields are still used.
const text = (value: unknown) => (typeof value === 'string' ? value : null);
const flag = (value: unknown) => (typeof value === 'boolean' ? value : null);
const identityIn = (record: Record<string, unknown>) => ({
  userId: text(record.userId),
  businessId: text(record.businessId),
  role: text(record.role),
  displayName: text(record.displayName),
  hasOperators: flag(record.hasOperators),
  hasFieldCrewVerified: flag(record.hasFieldCrewVerified),
  canAutopay: flag(record.canAutopay),
  canSeePay: flag(record.canSeePay),
  canSeeFinances: flag(record.canSeeFinances),
  operatorMode: text(record.operatorMode),
  tzid: text(record.tzid),
  country: text(record.country),
  smsCopyMode: flag(record.smsCopyMode),
});

export interface MemberPermissions {
  /** Null if unset or unknown, and for members who aren't of the office. */
  canSeePay: boolean | null;
  canSeeFinances: boolean | null;
}

interface Identity extends MemberPermissions {
  userId: string | null;
  /** An owner's business has the owner's id. */
  businessId: string | null;
  /** "admin", "office", "operator" or "deactivated". */
  role: string | null;
  displayName: string | null;
  /** Whether the business has active field crew. */
  hasOperators: boolean;
  /** Whether `setCachedHasOperators` has set `hasOperators`. */
  hasFieldCrewVerified: boolean;
  canAutopay: boolean;
  operatorMode: string | null;
  tzid: string | null;
  country: string | null;
  smsCopyMode: boolean;
}

const NOBODY: Identity = {
  userId: null,
  businessId: null,
  role: null,
  displayName: null,
  hasOperators: false,
  hasFieldCrewVerified: false,
  canAutopay: false,
  canSeePay: null,
  canSeeFinances: null,
  operatorMode: null,
  tzid: null,
  country: null,
  smsCopyMode: false,
};

let identity = { ...NOBODY };
let clearings = 0;
let isGuest = false;
let writes = Promise.resolve();

export const getCachedUserId = () => identity.userId;
export const getCachedBusinessId = () => identity.businessId;
export const getCachedRole = () => identity.role;
export const getCachedDisplayName = () => identity.displayName;
export const getCachedHasOperators = () => identity.hasOperators;
export const getCachedOperatorMode = () => identity.operatorMode;
/** The business's time zone, or null while none is known. */
export const getCachedTzid = () => (isUnsetTzid(identity.tzid) ? null : identity.tzid);
/** The business's country. */
export const getCachedCountry = () => identity.country;
/** Whether texts to clients go to the clipboard rather than to the phone's texting app. */
export const getCachedSmsCopyMode = () => identity.smsCopyMode;
export const getCachedMemberPermissions = (): MemberPermissions => ({
  canSeePay: identity.canSeePay,
  canSeeFinances: identity.canSeeFinances,
});

/**
 * The business's id. Until the phone knows it, the user's own id, which is the same for an owner. Empty if both are
 * unknown.
 */
export const currentBusinessId = (): string => identity.businessId ?? identity.userId ?? '';

export function requireBusinessId(refusal = new Error('Not signed in')): string {
  if (!identity.businessId) throw refusal;
  return identity.businessId;
}

export const setCachedUserId = (userId: string | null) => change({ userId });
export const setCachedBusinessId = (businessId: string | null) => change({ businessId });
export const setCachedRole = (role: string | null) => change({ role });
export const setCachedDisplayName = (displayName: string | null) => change({ displayName });
export const setCachedOperatorMode = (operatorMode: string | null) => change({ operatorMode });
export const setCachedTzid = (tzid: string | null) => change({ tzid });
export const setCachedCountry = (country: string | null) => change({ country });
export const setCachedCanAutopay = (canAutopay: boolean) => change({ canAutopay });
export const setCachedSmsCopyMode = (value: unknown) => change({ smsCopyMode: Boolean(value) });

export function setCachedHasOperators(hasOperators: boolean): void {
  change({ hasOperators, hasFieldCrewVerified: true });
  tellHasOperators();
}

export function setCachedMemberPermissions({ canSeePay, canSeeFinances }: MemberPermissions): void {
  change({ canSeePay, canSeeFinances });
  tellPermissions();
}

/** Call before loading an office member's rights. Until they are loaded, nothing that needs them is shown. */
export const beginOfficePermissionsRefresh = () =>
  setCachedMemberPermissions({ canSeePay: false, canSeeFinances: false });

/**
 * For pages of our site that show a business to somebody who isn't its member. The identity that is stored on this
 * device stays as it is.
 */
export function setGuestOf(business: Pick<Identity, 'businessId' | 'country' | 'tzid'>): void {
  isGuest = true;
  identity = { ...NOBODY, ...business };
}

/** Whether the reader isn't a member of the business. Then don't offer what only members can do. */
export const isSiteGuest = (): boolean => isGuest;

let isChangeWaiting = false;

/** Several changes often come at once, and are stored together. */
function change(fields: Partial<Identity>): void {
  Object.assign(identity, fields);
  if (isChangeWaiting) return;
  isChangeWaiting = true;
  write(() => {
    isChangeWaiting = false;
    return storage.set(KEY, JSON.stringify(identity));
  });
}

/** Runs one task after another, so that an older record never replaces a newer one. */
function write(task: () => Promise<void>): void {
  if (isGuest) return;
  writes = writes.then(task).catch(() => {});
}

/** Resolves when all changes so far are stored, or could not be. */
export const whenAuthCachePersisted = (): Promise<void> => writes;

/** Adds the stored identity to the one in memory. */
export async function hydrateAuthCache(): Promise<void> {
  const clearingsBefore = clearings;
  await writes;
  const record = await readStoredIdentity();
  // A member who signed out meanwhile must not come back.
  if (!record || clearings !== clearingsBefore) return;
  if (identity.userId && record.userId && record.userId !== identity.userId) return;

  for (const field of [
    'userId',
    'businessId',
    'role',
    'displayName',
    'operatorMode',
    'tzid',
    'country',
  ] as const) {
    identity[field] ||= record[field] || null;
  }
  identity.canAutopay = record.canAutopay ?? identity.canAutopay;
  identity.smsCopyMode = record.smsCopyMode ?? identity.smsCopyMode;
  identity.canSeePay ??= record.canSeePay;
  identity.canSeeFinances ??= record.canSeeFinances;
  if (record.hasFieldCrewVerified && record.hasOperators && !identity.hasOperators) {
    identity.hasOperators = true;
    identity.hasFieldCrewVerified = true;
    tellHasOperators();
  }
}

/** The identity that is stored on the device; null if there is none. It may be older than the one in memory. */
export async function readStoredIdentity() {
  try {
    const record: unknown = JSON.parse((await storage.get(KEY)) ?? 'null');
    return isRecord(record) ? identityIn(record) : null;
  } catch {
    return null;
  }
}

export function clearAllAuthCaches(): void {
  identity = { ...NOBODY };
  clearings += 1;
  isChangeWaiting = false; // what changes from now on has to be stored after the removal
  write(() => storage.remove(KEY));
  tellPermissions();
  clearedListeners.notify();
}

const clearedListeners = createListeners();

/** For caches that belong to the signed-in user. */
export const onAuthCachesCleared = clearedListeners.subscribe;

let hasOperatorsListener: ((hasOperators: boolean) => void) | null = null;

/** There is one listener; null removes it. */
export function onHasOperatorsChanged(listener: ((hasOperators: boolean) => void) | null): void {
  hasOperatorsListener = listener;
}

const hasOperatorsViews = createListeners();

/** Like `onHasOperatorsChanged`, but for any number of views. */
export const subscribeHasOperators = hasOperatorsViews.subscribe;

function tellHasOperators(): void {
  hasOperatorsListener?.(identity.hasOperators);
  hasOperatorsViews.notify();
}

let permissionRevision = 0;
const permissionListeners = createListeners();

export const getMemberPermissionRevision = () => permissionRevision;

export const subscribeMemberPermissions = permissionListeners.subscribe;

function tellPermissions(): void {
  permissionRevision += 1;
  permissionListeners.notify();
}

let isUserSignOut = false;

/**
 * Call this just before a sign-out that the user asked for. Such a sign-out also removes the cached jobs and clients.
 */
export function markUserSignOut(): void {
  isUserSignOut = true;
}

export function consumeUserSignOut(): boolean {
  const wasUserSignOut = isUserSignOut;
  isUserSignOut = false;
  return wasUserSignOut;
}

export const isOperator = () => identity.role === 'operator';
export const isOffice = () => identity.role === 'office';

/** The owner, or a member of the office. For what only the owner may do, use `isOwner`. */
export function isOwnerOrOffice(): boolean {
  const { role, businessId, userId } = identity;
  if (role) return role === 'admin' || role === 'office';
  return !businessId || businessId === userId;
}

/** Until the role is known, the ids tell: an owner's business has the owner's id. */
export function isOwner(): boolean {
  const { role, businessId, userId } = identity;
  return role ? role === 'admin' : !!userId && userId === businessId;
}

export const canChargeCards = () => (!isOffice() || identity.canAutopay) && !onlinePaymentsOff;

let onlinePaymentsOff = false;

export const getCachedOnlinePaymentsOff = () => onlinePaymentsOff;
export function setCachedOnlinePaymentsOff(isOff: boolean): void {
  onlinePaymentsOff = isOff;
}

const isRow = (row: unknown): row is object => typeof row === 'object' && row !== null;

/** Whether a row of the business's profile says that it takes no payments online. */
export const onlinePaymentsOffIn = (row: unknown): boolean =>
  isRow(row) && 'online_payments_disabled' in row && row.online_payments_disabled === true;

export const hasOnlinePaymentsColumn = (row: unknown): boolean =>
  isRow(row) && Object.hasOwn(row, 'online_payments_disabled');

export function noteOnlinePaymentsFrom(row: unknown): void {
  if (isRow(row)) onlinePaymentsOff = onlinePaymentsOffIn(row);
}
