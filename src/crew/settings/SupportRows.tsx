import { useState } from 'react';
import { FeedbackModal } from '@/help/feedback/FeedbackModal';
import type { FeedbackType } from '@/help/feedback/sendFeedback';
import { t } from '@/i18n/messages';
import { SettingRow } from '@/settings/ui/SettingRow';
import { SettingsGroup } from '@/settings/ui/SettingsGroup';

/** Ways to write to us. */
export function SupportRows() {
  const [form, setForm] = useState<{ type: FeedbackType; isOpen: boolean }>({ type: 'bug', isOpen: false });
  const open = (type: FeedbackType) => () => setForm({ type, isOpen: true });
  return (
    <>
      <SettingsGroup>
        <SettingRow icon="bug-outline" title={t('settings.reportBug')} onPress={open('bug')} />
        <SettingRow icon="bulb-outline" title={t('settings.suggestFeature')} onPress={open('feature')} />
        <SettingRow icon="mail-outline" title={t('settings.contactSupport')} onPress={open('support')} />
      </SettingsGroup>
      <FeedbackModal
        visible={form.isOpen}
        type={form.type}
        onClose={() => setForm({ ...form, isOpen: false })}
      />
    </>
  );
}
