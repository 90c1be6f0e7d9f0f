import { LanguagePicker } from '@/app/ui/LanguagePicker';
import { SettingsGroup } from '../../ui/SettingsGroup';

export const LanguageView = () => (
  <SettingsGroup padded>
    <LanguagePicker />
  </SettingsGroup>
);
