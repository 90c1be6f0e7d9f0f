import { SwitchRow } from '@/app/ui/SwitchRow';
import { isOffice } from '@/core/identity';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { isUpNextEnabled, setUpNextEnabled } from '@/run/home/upNext/notice';
import { PhoneSettings } from './ui/PhoneSettings';
import { useMemberSwitch } from './useMemberSwitch';

interface Props {
  /** Without its own heading. */
  bare?: boolean;
}

/** Whether the phone notifies the member of their next stop. Not for office members. */
export const UpNextSection = ({ bare }: Props) => (isOffice() ? null : <Switch bare={bare} />);

function Switch({ bare }: Props) {
  useLanguage();
  const upNext = useMemberSwitch({ read: isUpNextEnabled, write: setUpNextEnabled });
  return (
    <PhoneSettings label={t('settings.upNextLabel')} bare={bare}>
      <SwitchRow
        title={t('settings.upNextTitle')}
        hint={t(upNext.value ? 'settings.upNextOn' : 'settings.upNextOff')}
        {...upNext}
      />
    </PhoneSettings>
  );
}
