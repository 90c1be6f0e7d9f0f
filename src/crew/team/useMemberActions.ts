/*
 * Provides the two switches for a member: whether they may charge by autopay, and whether they are
 * active. Both read the present state from the member passed in and write the opposite, asking
 * first where needed. Afterwards they have the team reloaded rather than changing the list
 * themselves.
 */
import { humanizeDbError } from '@/core/dbErrors';
import { confirmDialog, toast, toastError } from '@/core/dialogs';
import { setCachedHasOperators } from '@/core/identity';
import { t } from '@/i18n/messages';
import { notifyCrewI18n } from '@/core/notices';
import { hasFieldCrew } from '@/core/teamDirectory';
import { type BusinessMember, deactivateMember, updateMember } from './teamData';
import type { Team } from './useTeam';

/** What the owner can do to a member without filling in anything. */
export function useMemberActions({ members, reload }: Team) {
  async function toggleCharging({ id, display_name, can_autopay }: BusinessMember): Promise<void> {
    // Only granting needs a confirmation. If charging is already allowed, the dialog is skipped
    // and the permission is withdrawn at once.
    const isAllowed =
      can_autopay ||
      (await confirmDialog({
        title: t('team.allowChargingTitle'),
        message: t('team.allowChargingBody', { name: display_name ?? '' }),
        confirmText: t('team.allow'),
      }));
    if (!isAllowed) return;
    try {
      await updateMember(id, { can_autopay: !can_autopay });
      await reload();
    } catch (error) {
      toastError(humanizeDbError(error));
    }
  }

  async function toggleActive(member: BusinessMember): Promise<void> {
    const { id, user_id, role, is_active } = member;
    // Stops here before any question is asked, so an admin can't be switched off even if a screen
    // offers it.
    if (role === 'admin') {
      toast(t('team.cannotDeactivateAdminBody'));
      return;
    }
    if (!(await confirmToggle(member))) return;
    try {
      if (is_active) {
        // Switching off has its own function and a notice to the member, while switching back on
        // only sets the flag.
        await deactivateMember(member);
        tellUnassigned(user_id);
      } else {
        await updateMember(id, { is_active: true });
      }
      // The members list still shows the old state at this point, so the flag is flipped in a
      // copy. With one active operator being deactivated, hasFieldCrew sees that operator as
      // inactive without waiting for the reload.
      const after = members.map((one) => (one.id === id ? { ...one, is_active: !is_active } : one));
      setCachedHasOperators(hasFieldCrew(after));
      // Not awaited, so a failed reload isn't reported as a failed change.
      void reload();
    } catch (error) {
      toastError(humanizeDbError(error));
    }
  }

  return { toggleCharging, toggleActive };
}

function confirmToggle({ display_name, is_active }: BusinessMember): Promise<boolean> {
  const vars = { name: display_name ?? '' };
  return confirmDialog(
    is_active
      ? {
          title: t('team.deactivateTitle', vars),
          message: t('team.deactivateBody'),
          confirmText: t('team.deactivate'),
          destructive: true,
        }
      : {
          title: t('team.reactivateTitle', vars),
          message: t('team.reactivateBody'),
          confirmText: t('team.reactivate'),
        },
  );
}

function tellUnassigned(userId: string): void {
  // Sends the message keys along with texts already translated on this device, which serve as the
  // fallback. The literal types let t check both keys.
  const notice = { titleKey: 'team.scheduleUpdateTitle', bodyKey: 'team.scheduleUpdateBody' } as const;
  notifyCrewI18n(
    userId,
    { ...notice, fallbackTitle: t(notice.titleKey), fallbackBody: t(notice.bodyKey) },
    { screen: 'OperatorHome' },
  );
}
