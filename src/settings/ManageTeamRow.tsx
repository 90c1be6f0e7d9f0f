import { openScreen } from '@/app/navigation/ref';
import { useHasOperators } from '@/app/useHasOperators';
import { t } from '@/i18n/messages';
import { SettingRow } from '@/app/ui/SettingRow';

/** Opens the team's screen. The app's menu has no entry for it until the business has a crew. */
export function ManageTeamRow() {
  const hasCrew = useHasOperators();
  return (
    <SettingRow
      icon={hasCrew ? 'settings-outline' : 'add-circle-outline'}
      title={t(hasCrew ? 'settings.manageTeam' : 'settings.setUpTeam')}
      onPress={() => openScreen('TeamManagement')}
    />
  );
}
