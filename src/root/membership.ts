import { getClient } from '@/core/backend/state';
import {
  beginOfficePermissionsRefresh,
  getCachedBusinessId,
  getCachedRole,
  getCachedUserId,
  setCachedBusinessId,
  setCachedCanAutopay,
  setCachedDisplayName,
  setCachedHasOperators,
  setCachedRole,
} from '@/core/identity';
import { dataOf } from '@/core/net';
import { loadMemberPermissions } from '@/core/permissions';
import { hasFieldCrew, loadTeamDirectory } from '@/core/teamDirectory';
import { checkOnboarded, unknownStateRoute } from './startRoute';
import type { Root } from './root';
import { sharedRead } from './sharedRead';

/**
 * Loads the user's business, role and rights. Never throws: without an answer, the phone's own data counts. A late
 * answer is dropped once somebody else has signed in.
 */
export async function loadMembership(root: Root, userId: string): Promise<void> {
  const isStillTheirs = () => getCachedUserId() === userId;
  try {
    const member = await findMember(userId);
    if (!isStillTheirs()) return;
    if (!member) {
      const isFormer = await checkSwitchedOff(userId);
      if (!isStillTheirs()) return;
      if (isFormer) setRole(root, 'deactivated');
      else makeOwner(root, userId);
      return;
    }

    const { business_id: businessId, role } = member;
    setCachedBusinessId(businessId);
    const rights =
      role === 'office' ? learnOfficeRights(userId) : loadMemberPermissions(userId, businessId, role);
    setCachedCanAutopay(member.can_autopay === true);
    if (member.display_name) setCachedDisplayName(member.display_name);
    setRole(root, role);
    // Begins to load the profile, which `resolveStartRoute` needs next.
    if (role === 'admin') checkOnboarded(userId).catch(() => {});
    await Promise.all([rights, role !== 'operator' && learnFieldCrew(root, userId, businessId)]);
  } catch {
    if (isStillTheirs()) enterWithCachedRole(root, userId);
  }
}

/** Read once at a start, as each read makes the bell count again. */
const learnOfficeRights = sharedRead((userId) => {
  // The rights of a known member stay meanwhile. They are read again each time the session is renewed, such as each
  // hour, and a form that needs them would be lost.
  if (getCachedRole() !== 'office') beginOfficePermissionsRefresh();
  return loadMemberPermissions(userId, getCachedBusinessId()!, 'office');
});

async function learnFieldCrew(root: Root, userId: string, businessId: string): Promise<void> {
  const team = await readTeam(businessId).catch(() => null);
  if (!team || getCachedUserId() !== userId) return;
  const hasOperators = hasFieldCrew(team);
  setCachedHasOperators(hasOperators);
  root.set({ hasOperators });
}

const readTeam = sharedRead((businessId) => loadTeamDirectory(businessId, { activeOnly: true }));

/** Without an answer from the backend, uses the role that the phone remembers, or else that of an owner. */
export function enterWithCachedRole(root: Root, userId: string): void {
  const role = getCachedRole();
  if (role) root.set({ role });
  else makeOwner(root, userId);
}

function setRole(root: Root, role: string): void {
  setCachedRole(role);
  const shown = root.get();
  if (shown.authGate === 'allowed' && shown.role !== role) {
    // A new role brings new screens, which must not begin on the old role's home.
    root.set({ role, startRoute: unknownStateRoute(getCachedUserId(), role), homeReachedBy: null });
  } else {
    root.set({ role });
  }
}

function makeOwner(root: Root, userId: string): void {
  setCachedBusinessId(userId);
  setRole(root, 'admin');
}

interface Member {
  business_id: string;
  role: string;
  can_autopay?: boolean;
  display_name?: string | null;
}

/** The membership that counts: of the user's own business, else the oldest. */
const findMember = sharedRead(async (userId): Promise<Member | undefined> => {
  const rows = await dataOf(
    getClient()
      .from('business_members')
      .select('business_id, role, display_name, can_autopay')
      .eq('user_id', userId)
      .eq('is_active', true)
      .order('created_at')
      .limit(5),
  );
  const row = rows.find(({ business_id }) => business_id === userId) ?? rows[0];
  if (row) return row;

  const [businessId, role] = await Promise.all([
    dataOf(getClient().rpc('get_business_id')),
    dataOf(getClient().rpc('get_member_role')),
  ]);
  return businessId ? { business_id: businessId, role: role ?? 'admin' } : undefined;
});

const checkSwitchedOff = sharedRead(async (userId): Promise<boolean> => {
  const [row] = await dataOf(
    getClient()
      .from('business_members')
      .select('role')
      .eq('user_id', userId)
      .neq('business_id', userId)
      .eq('is_active', false)
      .limit(1),
  );
  return !!row && row.role !== 'admin';
});
