import { t } from '@/i18n/messages';
import { saveMessageTemplate } from '../../rows/saveDefaults';
import { MessageTemplatesSection, NotificationsSection } from '../../sections';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import { useSettingsStore } from '../useSettingsStore';

export function MessagingView() {
  const { store, settings } = useSettingsStore();
  const { profile, templates, templatesReady, canEditTemplates } = settings;
  return (
    <>
      <SettingsGroup padded>
        <NotificationsSection part="messaging" profile={profile} setProfile={store.editProfile} />
      </SettingsGroup>
      <SettingsGroup padded title={t('phase9.savedMessages')}>
        <MessageTemplatesSection
          templates={templates}
          ready={templatesReady}
          canEdit={canEditTemplates}
          businessName={profile.business_name}
          country={profile.country}
          onSave={saveMessageTemplate}
        />
      </SettingsGroup>
    </>
  );
}
