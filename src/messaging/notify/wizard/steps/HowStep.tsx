import { Text } from 'react-native';
import { ChoiceCard } from '@/app/ui/ChoiceCard';
import { useTextStyles } from '@/app/ui/textStyles';
import { t } from '@/i18n/messages';
import { nowIn } from '@/core/clock';
import type { Channel } from '../../types';
import { emailOffered } from '../../visitRules';
import { type Delivery, deliveryOf } from '../delivery';
import { SheetContent } from '@/app/ui/SheetContent';
import type { NotifyWizard } from '../useNotifyWizard';
import { reachPhrase } from '../words';

const CARDS = [
  { id: 'sms', icon: 'chatbubble-outline', titleKey: 'quickAdd.sms', detailOf: smsDetail },
  { id: 'email', icon: 'mail-outline', titleKey: 'quickAdd.email', detailOf: emailDetail },
  { id: 'both', icon: 'paper-plane-outline', titleKey: 'quickAdd.both', detailOf: bothDetail },
] as const;

export function HowStep({ wizard }: { wizard: NotifyWizard }) {
  const texts = useTextStyles();
  const delivery = deliveryOf(wizard, nowIn(wizard.zone));

  function choose(channel: Channel): void {
    wizard.change({ channel });
    wizard.goOn();
  }

  return (
    <SheetContent>
      <Text role="heading" style={texts.heading}>
        {t('notify.stepHow')}
      </Text>
      {CARDS.map(({ id, icon, titleKey, detailOf }) => (
        <ChoiceCard
          key={id}
          icon={icon}
          title={t(titleKey)}
          detail={detailOf(delivery, wizard)}
          checked={id === wizard.channel}
          disabled={!delivery.offers[id]}
          onPress={() => choose(id)}
        />
      ))}
    </SheetContent>
  );
}

function smsDetail({ reach, poolSize, canTextsGo }: Delivery, { serverTemplate }: NotifyWizard): string {
  if (!reach.sms.reached) return t('notify.reachNoneText');
  if (!canTextsGo) return t('notify.smsCantWait');
  const sender = t(serverTemplate ? 'notify.smsServer' : 'notify.smsPhone');
  return `${reachPhrase(reach.sms, poolSize)} · ${sender}`;
}

function emailDetail({ reach, poolSize }: Delivery, { kind }: NotifyWizard): string {
  if (!emailOffered(kind)) return t('notify.emailNotOffered');
  return reach.email.reached ? reachPhrase(reach.email, poolSize) : t('notify.reachNoneEmail');
}

function bothDetail({ reach, poolSize, offers }: Delivery): string {
  if (!offers.both) return t('notify.bothUnavailable');
  return `${reachPhrase(reach.both, poolSize)} · ${t('notify.bothDetail')}`;
}
