/*
 * Connects the PIN dialog to the member held in sheets. The dialog hands back a hash salted with
 * the member's user_id, and only that hash is stored, while the PIN itself is ignored.
 */
import { useState } from 'react';
import { humanizeDbError } from '@/core/dbErrors';
import { longToast } from '@/core/dialogs';
import { ClockPinModal } from '@/crew/clockPin/ClockPinModal';
import { t } from '@/i18n/messages';
import { updateMember } from '../teamData';
import type { Sheets } from '../useSheets';

interface Props {
  sheets: Sheets;
  reload: () => Promise<void>;
}

/** Sets the PIN with which a member of the crew clocks on and off. */
export function PinSheet({ sheets, reload }: Props) {
  const [error, setError] = useState('');
  const { member } = sheets;
  // Has to come after useState, since hooks must run in the same order on every render.
  if (!member) return null;
  const vars = { name: member.display_name ?? '' };

  async function save(hash: string): Promise<void> {
    setError('');
    try {
      // The check above doesn't carry over into a function declaration, so TypeScript needs the
      // exclamation mark.
      await updateMember(member!.id, { clock_pin_hash: hash });
    } catch (failure) {
      setError(humanizeDbError(failure, t('settings.clockPinUpdateFailed')));
      // Leaves the dialog open with the error in it, so the user can try again.
      return;
    }
    sheets.close();
    await reload();
    longToast(t('team.clockPinSet', vars), 'success');
  }
  return (
    <ClockPinModal
      visible={sheets.sheet === 'pin'}
      mode="set"
      title={t('team.clockPinForTitle', vars)}
      salt={member.user_id}
      externalError={error}
      onSet={(_pin, hash) => void save(hash)}
      onClose={() => {
        setError('');
        sheets.close();
      }}
    />
  );
}
