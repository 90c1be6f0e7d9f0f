import { AccountantSection } from '../../sections';
import { SettingsGroup } from '../../ui/SettingsGroup';

export const AccountantView = () => (
  <SettingsGroup padded>
    <AccountantSection />
  </SettingsGroup>
);
