import { NavAppRow } from '../../rows/NavAppRow';
import { ScheduleSection } from '../../sections';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { useWeekForm } from '../useWeekForm';

/** How routes are planned, and which app leads to the stops. */
export function RoutesView() {
  const week = useWeekForm();
  return (
    <>
      <SettingsGroup padded>
        <ScheduleSection part="routes" {...week} />
      </SettingsGroup>
      <NavAppRow />
    </>
  );
}
