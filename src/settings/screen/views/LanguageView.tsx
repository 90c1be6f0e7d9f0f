import { LanguagePicker } from '@/app/ui/LanguagePicker';
import { SettingsGroup } from '@/app/ui/SettingsGroup';

export const LanguageView = () => (
  <SettingsGroup padded>
    <LanguagePicker />
  </SettingsGroup>
);
