/*
 * Shows the accountant section in a padded group.
 */
import { AccountantSection } from '../../sections';
import { SettingsGroup } from '@/app/ui/SettingsGroup';

export const AccountantView = () => (
  <SettingsGroup padded>
    <AccountantSection />
  </SettingsGroup>
);
