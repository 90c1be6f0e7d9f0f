/*
 * Puts the push settings in one group, and the briefing with the up-next section in another.
 */
import { NotificationsSection, ScheduleSection, UpNextSection } from '../../sections';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { useWeekForm } from '../useWeekForm';

/** What the app tells the owner by itself. */
export function AlertsView() {
  // Both sections share this one form, so their edits reach the same store.
  const week = useWeekForm();
  return (
    <>
      <SettingsGroup padded>
        <NotificationsSection part="push" profile={week.profile} setProfile={week.setProfile} />
      </SettingsGroup>
      <SettingsGroup padded>
        <ScheduleSection part="briefing" {...week} />
        <UpNextSection bare />
      </SettingsGroup>
    </>
  );
}
