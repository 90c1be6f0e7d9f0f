import { ScheduleSection } from '../../sections/ScheduleSection';
import { SettingsGroup } from '../../ui/SettingsGroup';
import { UpNextSection } from '../../UpNextSection';
import { useWeekForm } from '../useWeekForm';

/** What the app tells the owner by itself. */
export function AlertsView() {
  return (
    <SettingsGroup padded>
      <ScheduleSection part="briefing" {...useWeekForm()} />
      <UpNextSection bare />
    </SettingsGroup>
  );
}
