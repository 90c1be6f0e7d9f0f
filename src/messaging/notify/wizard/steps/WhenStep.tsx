import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { useTextStyles } from '@/app/ui/textStyles';
import { t } from '@/i18n/messages';
import { nowIn } from '@/core/clock';
import { hasWaitedLong } from '../../../../../supabase/functions/_shared/sendTime';
import { SendLaterPicker } from '../../ui/SendLaterPicker';
import { TonedLine } from '../../../ui/TonedLine';
import { deliveryOf } from '../delivery';
import { SheetContent } from '@/app/ui/SheetContent';
import type { NotifyWizard } from '../useNotifyWizard';
import { whenPhrase } from '../words';

export function WhenStep({ wizard }: { wizard: NotifyWizard }) {
  const { choice, picked, smsStatus, change } = wizard;
  const texts = useTextStyles();
  const now = nowIn(wizard.zone);
  const { plans } = deliveryOf(wizard, now);
  const estimated = wizard.visits.filter(({ eta, etaExact }) => eta && !etaExact);
  const losesTimes = deliveryOf({ ...wizard, visits: estimated }, now).plans.times.some(
    (at) => at && hasWaitedLong(now.toInstant().toString(), at.epochMilliseconds),
  );
  return (
    <SheetContent
      footer={<Button label={t('notify.next')} disabled={!!plans.problem} onPress={wizard.goOn} />}
    >
      <SendLaterPicker
        choice={choice}
        picked={picked}
        plans={plans}
        lastVisitDay={wizard.visits.at(-1)?.date ?? null}
        now={now}
        warnsOfSoftHours={smsStatus?.country === 'AU'}
        onChange={(sendLater, pickedTime) => change({ sendLater, picked: pickedTime })}
      >
        <Text style={texts.hint}>{t('notify.whenApplies')}</Text>
        {choice === 'now' || plans.problem ? null : (
          <Text style={texts.body}>{t('notify.whenSummary', { when: whenPhrase(choice, plans) })}</Text>
        )}
        {losesTimes ? <TonedLine tone="warning" text={t('notify.whenNoEstimates')} /> : null}
      </SendLaterPicker>
    </SheetContent>
  );
}
