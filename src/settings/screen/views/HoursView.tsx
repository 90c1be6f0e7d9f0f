import { FinancialsSection, ScheduleSection } from '../../sections';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { useWeekForm } from '../useWeekForm';

/** When the business works, and what it wants to earn in a day. */
export function HoursView() {
  const week = useWeekForm();
  return (
    <>
      <SettingsGroup padded>
        <ScheduleSection part="hours" {...week} />
      </SettingsGroup>
      <SettingsGroup padded>
        <FinancialsSection part="goal" profile={week.profile} setProfile={week.setProfile} />
      </SettingsGroup>
    </>
  );
}
