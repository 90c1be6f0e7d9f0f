import { useState } from 'react';
import { PageSheet } from '@/app/ui/PageSheet';
import { openSitePage } from '@/auth/openSitePage';
import { t } from '@/i18n/messages';
import { SettingRow } from '@/app/ui/SettingRow';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { Licences } from './Licences';

/** What members have agreed to, and the licences of others' work in the app. */
export function LegalGroup() {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <SettingsGroup title={t('settings.groupLegal')}>
        <SettingRow
          icon="document-text-outline"
          title={t('auth.termsLink')}
          onPress={() => void openSitePage('/terms')}
        />
        <SettingRow
          icon="lock-closed-outline"
          title={t('auth.privacyLink')}
          onPress={() => void openSitePage('/privacy')}
        />
        <SettingRow
          icon="code-slash-outline"
          title={t('settings.openSource')}
          onPress={() => setIsOpen(true)}
        />
      </SettingsGroup>
      <PageSheet visible={isOpen} title={t('settings.openSource')} onClose={() => setIsOpen(false)}>
        <Licences />
      </PageSheet>
    </>
  );
}
