import { memo } from 'react';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { SettingRow } from '@/app/ui/SettingRow';
import { SettingsGroup } from '@/app/ui/SettingsGroup';

interface Props {
  onExportClients: () => void;
  onExportInvoices: () => void;
}

export const DataSection = memo(function DataSection({ onExportClients, onExportInvoices }: Props) {
  useLanguage();
  return (
    <SettingsGroup>
      <SettingRow
        icon="people-outline"
        title={t('phase9.exportClientsCsv')}
        chevron={false}
        onPress={onExportClients}
      />
      <SettingRow
        icon="document-text-outline"
        title={t('phase9.exportAccountantCsv')}
        chevron={false}
        onPress={onExportInvoices}
      />
    </SettingsGroup>
  );
});
