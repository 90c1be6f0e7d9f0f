import { t } from '@/i18n/messages';
import { exportDataAsCSV, exportInvoicesAsCSV } from '../../exports/exportLists';
import { SettingRow } from '../../ui/SettingRow';
import { SettingsGroup } from '../../ui/SettingsGroup';

export const ExportView = () => (
  <SettingsGroup>
    <SettingRow
      icon="people-outline"
      title={t('phase9.exportClientsCsv')}
      chevron={false}
      onPress={() => void exportDataAsCSV()}
    />
    <SettingRow
      icon="document-text-outline"
      title={t('phase9.exportAccountantCsv')}
      chevron={false}
      onPress={() => void exportInvoicesAsCSV()}
    />
  </SettingsGroup>
);
