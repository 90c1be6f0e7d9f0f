/*
 * Lists what can be done to the member held in sheets. Choices that need input or show details
 * open another sheet, which takes this one's place because only one is shown at a time. The others
 * close the sheet and run an action from useMemberActions straight away. Which choices appear
 * depends on the member's role and on whether they are active.
 */
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '@/app/ui/Icon';
import { PickRow } from '@/app/ui/PickRow';
import { Sheet } from '@/app/ui/Sheet';
import { Spacing, useTheme } from '@/app/ui/theme';
import { currencySymbol } from '@/core/money';
import { t } from '@/i18n/messages';
import type { BusinessMember } from '../teamData';
import type { useMemberActions } from '../useMemberActions';
import type { Sheets } from '../useSheets';

interface Props {
  sheets: Sheets;
  actions: ReturnType<typeof useMemberActions>;
}

export function MemberSheet({ sheets, actions }: Props) {
  // Still set after closing, so the title and the choices stay in place while the sheet slides
  // out.
  const { member } = sheets;
  return (
    <Sheet
      closeButton
      visible={sheets.sheet === 'member'}
      title={member?.display_name ?? ''}
      onClose={sheets.close}
    >
      {member ? <Choices member={member} sheets={sheets} actions={actions} /> : null}
    </Sheet>
  );
}

/**
 * Opening the next sheet without a subject keeps the present member, which is how the rate,
 * colour, password and PIN sheets know whom they are about. The login choice passes a new login
 * with only a name. That replaces the earlier one as a whole, so a password shown after adding
 * somebody can't turn up under another name.
 */
function Choices({ member, sheets, actions }: Props & { member: BusinessMember }) {
  const { role, hourly_rate, is_active, can_autopay, clock_pin_hash } = member;
  // The empty string only satisfies the message's type, since a null rate shows the hint for no
  // rate instead.
  const rate = { symbol: currencySymbol(), rate: hourly_rate ?? '' };
  // Translated first, because it is put into another translated title as its status.
  const charging = t(can_autopay ? 'team.autopayAllowed' : 'team.autopayOff');
  // Closes first, so that the action's confirmation doesn't have to appear over an open sheet. The
  // promise can be dropped because both actions report their own failed updates in a toast.
  function atOnce(action: (member: BusinessMember) => Promise<void>): void {
    sheets.close();
    void action(member);
  }
  // A new password is offered only to active members, a clock PIN only to operators and the
  // charging switch only to office members. Deactivating and reactivating share one action, which
  // reads the direction from the member.
  return (
    <View style={styles.rows}>
      <Choice
        icon="cash-outline"
        title={t('team.setHourlyRate')}
        hint={hourly_rate === null ? t('team.noRateSetHint') : t('team.currentRateLabel', rate)}
        onPress={() => sheets.open('rate')}
      />
      <Choice
        icon="color-palette-outline"
        title={t('team.changeColour')}
        hint={t('team.changeColourDesc')}
        onPress={() => sheets.open('colour')}
      />
      {is_active ? (
        <Choice
          icon="key-outline"
          title={t('team.resetPasswordAction')}
          hint={t('team.resetPasswordDesc')}
          onPress={() => sheets.open('password')}
        />
      ) : null}
      <Choice
        icon="id-card-outline"
        title={t('team.showLoginDetails')}
        hint={t('team.showLoginDetailsDesc')}
        onPress={() => sheets.open('login', { login: { name: member.display_name ?? '' } })}
      />
      {role === 'operator' ? (
        <Choice
          icon="keypad-outline"
          title={t(clock_pin_hash ? 'team.resetClockPin' : 'team.setClockPin')}
          hint={t('team.clockPinDesc')}
          onPress={() => sheets.open('pin')}
        />
      ) : null}
      {role === 'office' ? (
        <Choice
          icon="card-outline"
          title={t('team.autopayChargingLabel', { status: charging })}
          hint={t(can_autopay ? 'team.autopayOnDesc' : 'team.autopayOffDesc')}
          onPress={() => atOnce(actions.toggleCharging)}
        />
      ) : null}
      {is_active ? (
        <Choice
          icon="person-remove-outline"
          tone="danger"
          title={t('team.deactivate')}
          hint={t('team.deactivatedDesc')}
          onPress={() => atOnce(actions.toggleActive)}
        />
      ) : (
        <Choice
          icon="person-add-outline"
          title={t('team.reactivate')}
          hint={t('team.reactivatedDesc')}
          onPress={() => atOnce(actions.toggleActive)}
        />
      )}
    </View>
  );
}

interface ChoiceProps {
  icon: IconName;
  /**
   * Goes on to PickRow with the rest of the row and also colours the icon here. As 'danger' is the
   * only value, checking that it is set is enough.
   */
  tone?: 'danger';
  title: string;
  hint: string;
  onPress: () => void;
}

function Choice({ icon, ...row }: ChoiceProps) {
  const { textPrimary, danger } = useTheme();
  return (
    <PickRow {...row} leading={<Icon name={icon} size={24} color={row.tone ? danger : textPrimary} />} />
  );
}

const styles = StyleSheet.create({ rows: { gap: Spacing.sm } });
