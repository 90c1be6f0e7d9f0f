import { memo } from 'react';
import { useTheme } from '@/app/ui/theme';
import type { FeedbackType } from '@/help/feedback/sendFeedback';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { SettingRow } from '@/app/ui/SettingRow';
import { SettingsGroup } from '@/app/ui/SettingsGroup';

interface Props {
  onFeedback: (type: FeedbackType) => void;
}

export const SupportSection = memo(function SupportSection({ onFeedback }: Props) {
  useLanguage();
  const { danger, warning, primary } = useTheme();
  return (
    <SettingsGroup>
      <SettingRow
        icon="bug-outline"
        iconColor={danger}
        title={t('settings.reportBug')}
        onPress={() => onFeedback('bug')}
      />
      <SettingRow
        icon="bulb-outline"
        iconColor={warning}
        title={t('settings.suggestFeature')}
        onPress={() => onFeedback('feature')}
      />
      <SettingRow
        icon="mail-outline"
        iconColor={primary}
        title={t('settings.contactSupport')}
        onPress={() => onFeedback('support')}
      />
    </SettingsGroup>
  );
});
