import { LinkButton } from '@/app/ui/LinkButton';
import { t } from '@/i18n/messages';

export const TalkToHuman = ({ onPress }: { onPress: () => void }) => (
  <LinkButton icon="person-outline" label={t('support.talkToHuman')} onPress={onPress} />
);
