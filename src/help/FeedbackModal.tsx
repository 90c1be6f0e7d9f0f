import { Text } from 'react-native';
import { Sheet } from '@/app/ui/Sheet';
import { useTextStyles } from '@/app/ui/textStyles';
import { t, type TextKey } from '@/i18n/messages';

const TITLE_KEYS = {
  bug: 'settings.feedbackBugTitle',
  feature: 'settings.feedbackFeatureTitle',
  support: 'settings.feedbackSupportTitle',
} as const satisfies Record<string, TextKey>;

export type FeedbackType = keyof typeof TITLE_KEYS;

interface Props {
  visible: boolean;
  type: FeedbackType;
  onClose: () => void;
}

/** There is nobody yet who would get what is written here. */
export function FeedbackModal({ visible, type, onClose }: Props) {
  const texts = useTextStyles();
  return (
    <Sheet closeButton visible={visible} title={t(TITLE_KEYS[type])} onClose={onClose}>
      <Text style={texts.body}>{t('settings.feedbackNotYet')}</Text>
    </Sheet>
  );
}
