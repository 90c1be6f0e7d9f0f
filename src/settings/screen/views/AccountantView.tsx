import { AccountantSection } from '../../accountant/AccountantSection';
import { SettingsGroup } from '../../ui/SettingsGroup';

export const AccountantView = () => (
  <SettingsGroup padded>
    <AccountantSection />
  </SettingsGroup>
);
