import { Text } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { useTextStyles } from '@/app/ui/textStyles';
import { t, type TextKey } from '@/i18n/messages';
import { links } from '@/platform/links';
import { SettingsGroup } from '@/app/ui/SettingsGroup';
import type { SetAsideConfig, TaxSource } from '../setAside';

const GUIDE_KEYS: Record<SetAsideConfig['country'], TextKey[]> = {
  US: ['setAside.guideUsSe', 'setAside.guideUsEstimated'],
  AU: ['setAside.guideAuPayg', 'setAside.guideAuMedicare'],
  GB: ['setAside.guideUkNi', 'setAside.guideUkPoa'],
};

const TOPIC_KEYS: Record<TaxSource['topic'], TextKey> = {
  us_estimated: 'setAside.topicUsEstimated',
  us_se_tax: 'setAside.topicUsSeTax',
  us_1040es: 'setAside.topicUs1040es',
  au_payg: 'setAside.topicAuPayg',
  au_medicare: 'setAside.topicAuMedicare',
  uk_poa: 'setAside.topicUkPoa',
  uk_deadlines: 'setAside.topicUkDeadlines',
  uk_ni: 'setAside.topicUkNi',
};

/** What the country's tax office says, with links to its pages. */
export function Guidance({ cfg }: { cfg: SetAsideConfig }) {
  const texts = useTextStyles();
  return (
    <SettingsGroup padded title={t('setAside.guidanceTitle')}>
      {GUIDE_KEYS[cfg.country].map((key) => (
        <Text key={key} style={texts.body}>
          • {t(key)}
        </Text>
      ))}
      {cfg.sources.map(({ org, topic, url }) => (
        <LinkButton
          key={topic}
          icon="open-outline"
          label={t('setAside.source', { org, topic: t(TOPIC_KEYS[topic]) })}
          // If no browser can open the page, a message wouldn't help either.
          onPress={() => void links.open(url).catch(() => {})}
        />
      ))}
    </SettingsGroup>
  );
}
