import { AutoTimerSection } from '../../sections';
import { MileageRecorderSection } from '../../sections/MileageRecorderSection';
import { SettingsGroup } from '@/app/ui/SettingsGroup';

/** What this phone times and records by itself. */
export const TimersView = () => (
  <SettingsGroup padded>
    <AutoTimerSection bare />
    <MileageRecorderSection />
  </SettingsGroup>
);
