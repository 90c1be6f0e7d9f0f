import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { useTextStyles } from '@/app/ui/textStyles';
import { t, tPlural } from '@/i18n/messages';
import { nowIn } from '@/core/clock';
import { TonedLine } from '../../../ui/TonedLine';
import { deliveryOf } from '../delivery';
import { SheetContent } from '@/app/ui/SheetContent';
import type { NotifyWizard } from '../useNotifyWizard';
import { whenPhrase } from '../words';

const MOST_NAMED = 4;

const namesOf = (people: readonly { name: string }[]): string => people.map(({ name }) => name).join(', ');

export function ReviewStep({ wizard }: { wizard: NotifyWizard }) {
  const { clientsMode, choice, channel, serverTemplate, isBusy } = wizard;
  const texts = useTextStyles();
  if (!channel) return null;
  const delivery = deliveryOf(wizard, nowIn(wizard.zone));
  const { plans, leftOut, unsubscribed, missing, textCount, emailCount, isShortOfCredits } = delivery;
  const when = whenPhrase(choice, plans);
  const recipients = clientsMode ? wizard.clients : wizard.visits;
  const moreCount = recipients.length - MOST_NAMED;
  const sendLabel = t(plans.firstLater ? 'notify.scheduleButton' : 'notify.sendButton');

  return (
    <SheetContent
      footer={
        <>
          <InlineError message={wizard.error} />
          <Button
            label={isBusy ? t('phase6.sending') : sendLabel}
            disabled={isBusy || isShortOfCredits || textCount + emailCount === 0}
            onPress={wizard.send}
          />
        </>
      }
    >
      <Text role="heading" style={texts.heading}>
        {t('notify.stepReview')}
      </Text>
      <Text style={texts.quiet}>
        {namesOf(recipients.slice(0, MOST_NAMED))}
        {moreCount > 0 ? ` ${t('phaseB2.andMore', { count: moreCount })}` : null}
      </Text>
      {channel === 'email' ? null : (
        <Text style={texts.body}>
          {serverTemplate
            ? tPlural('notify.reviewTextsServer', textCount, { when })
            : tPlural('notify.reviewTextsPhone', textCount)}
        </Text>
      )}
      {channel === 'sms' ? null : (
        <Text style={texts.body}>{tPlural('notify.reviewEmails', emailCount, { when })}</Text>
      )}
      {missing.length ? (
        <TonedLine tone="warning" text={t('notify.notReached', { names: missing.join(', ') })} />
      ) : null}
      {unsubscribed.length ? (
        <TonedLine
          tone="warning"
          text={tPlural('bulkEmail.unsubscribed', unsubscribed.length, { names: namesOf(unsubscribed) })}
        />
      ) : null}
      {leftOut.length ? (
        <TonedLine tone="warning" text={t('notify.notReachedTime', { names: namesOf(leftOut) })} />
      ) : null}
      {isShortOfCredits ? <TonedLine tone="warning" text={t('sms.notEnough')} /> : null}
    </SheetContent>
  );
}
