import { useState } from 'react';
import { humanizeDbError } from '@/core/dbErrors';
import { longToast } from '@/core/dialogs';
import { getCachedUserId } from '@/core/identity';
import { t } from '@/i18n/messages';
import { SettingRow } from '@/app/ui/SettingRow';
import { ClockPinModal } from '../clockPin/ClockPinModal';
import { setOwnClockPin } from './memberData';

export function ClockPinRow() {
  const [isOpen, setIsOpen] = useState(false);
  const [failure, setFailure] = useState<string | null>(null);
  const title = t('settings.changeClockPin');

  function close(): void {
    setIsOpen(false);
    setFailure(null);
  }

  async function save(hash: string): Promise<void> {
    setFailure(null);
    try {
      await setOwnClockPin(hash);
      close();
      longToast(t('settings.clockPinUpdated'), 'success');
    } catch (error) {
      setFailure(humanizeDbError(error, t('settings.clockPinUpdateFailed')));
    }
  }

  return (
    <>
      <SettingRow icon="keypad-outline" title={title} onPress={() => setIsOpen(true)} />
      <ClockPinModal
        visible={isOpen}
        mode="set"
        title={title}
        salt={getCachedUserId() ?? ''}
        externalError={failure}
        onSet={(_pin, hash) => void save(hash)}
        onClose={close}
      />
    </>
  );
}
