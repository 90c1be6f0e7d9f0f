import { StyleSheet, Text, View } from 'react-native';
import { PickRow } from '@/app/ui/PickRow';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { humanizeDbError } from '@/core/dbErrors';
import { confirmDialog, toastError, toastSuccess } from '@/core/dialogs';
import { t, tPlural } from '@/i18n/messages';
import { notifyCrewI18n } from '@/core/notices';
import { assignUnassigned, type BusinessMember } from '../teamData';
import type { Sheets } from '../useSheets';
import type { Team } from '../useTeam';
import { MemberAvatar } from './MemberAvatar';

interface Props {
  sheets: Sheets;
  team: Team;
  /** Who can be given work. */
  people: readonly BusinessMember[];
}

/** Assigns the unassigned visits to one member. */
export function AssignSheet({ sheets, team, people }: Props) {
  const texts = useTextStyles();
  const [isBusy, whileBusy] = useBusy();
  const { unassignedCount, businessId } = team;

  async function assign({ user_id, display_name }: BusinessMember): Promise<void> {
    const name = display_name ?? '';
    const isSure = await confirmDialog({
      title: t('team.assignConfirmTitle', { name }),
      message: tPlural('team.assignConfirmBody', unassignedCount),
      confirmText: t('team.assign'),
    });
    if (!isSure) return;
    await whileBusy(async () => {
      try {
        if (!businessId) throw new Error('Not authenticated');
        const count = await assignUnassigned(businessId, user_id, unassignedCount);
        sheets.close();
        team.setUnassignedCount(0);
        tellAssigned(user_id, count);
        toastSuccess(tPlural('team.bulkAssignDone', count, { name }));
      } catch (error) {
        toastError(humanizeDbError(error));
      }
    });
  }
  return (
    <Sheet
      closeButton
      visible={sheets.sheet === 'assign'}
      title={t('team.assignJobsTitle')}
      onClose={sheets.close}
    >
      <View style={styles.rows}>
        <Text style={texts.body}>{tPlural('team.assignPendingDesc', unassignedCount)}</Text>
        {people.map((member) => (
          <PickRow
            key={member.id}
            leading={<MemberAvatar member={member} />}
            title={member.display_name ?? ''}
            hint={member.team_label ?? undefined}
            disabled={isBusy}
            onPress={() => void assign(member)}
          />
        ))}
        {isBusy ? (
          <Text role="status" style={texts.hint}>
            {t('team.assigningEllipsis')}
          </Text>
        ) : null}
      </View>
    </Sheet>
  );
}

function tellAssigned(userId: string, count: number): void {
  notifyCrewI18n(
    userId,
    {
      titleKey: 'team.jobsAssignedTitle',
      bodyKey: 'team.jobsAssignedBody',
      params: { count },
      fallbackTitle: t('team.jobsAssignedTitle'),
      fallbackBody: tPlural('team.jobsAssignedBody', count),
    },
    { screen: 'OperatorHome' },
  );
}

const styles = StyleSheet.create({ rows: { gap: Spacing.sm } });
