import { Button } from '@/app/ui/Button';
import { ChoiceCard } from '@/app/ui/ChoiceCard';
import { Field } from '@/app/ui/Field';
import type { IconName } from '@/app/ui/Icon';
import { useLoad } from '@/app/ui/useLoad';
import { useSameValue } from '@/app/ui/useSameValue';
import { shortDay } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import { previewServerSms, type SmsRequest } from '../../../serverSms';
import { Preview } from '../../../ui/Preview';
import { previewBookingEmail } from '../../notifyData';
import { phoneWording, timeLabel } from '../../phoneWording';
import type { MessageKind, NotifyVisit } from '../../types';
import { canEmail } from '../../visitRules';
import { SheetContent } from '@/app/ui/SheetContent';
import type { NotifyWizard } from '../useNotifyWizard';

const MOST_LETTERS = 1000;

const ICONS: Record<MessageKind, IconName> = {
  booking: 'calendar-outline',
  reschedule: 'swap-horizontal-outline',
  dayBefore: 'notifications-outline',
  own: 'create-outline',
};

export function WhatStep({ wizard }: { wizard: NotifyWizard }) {
  const { kind, kinds, ownWords, change } = wizard;
  const [firstVisit] = wizard.visits;
  return (
    <SheetContent
      footer={
        <Button
          label={t('notify.next')}
          disabled={kind === 'own' && !ownWords.trim()}
          onPress={wizard.goOn}
        />
      }
    >
      {kinds.map((each) => (
        <ChoiceCard
          key={each}
          icon={ICONS[each]}
          title={t(`notify.msg.${each}`)}
          detail={t(`notify.msgDetail.${each}`)}
          checked={each === kind}
          onPress={() => change({ kind: each })}
        />
      ))}
      {kind === 'own' ? (
        <Field
          label={t('phase6.messagePlaceholder')}
          lines={3}
          autoCorrect
          maxLength={MOST_LETTERS}
          value={ownWords}
          onChangeText={(text) => change({ ownWords: text })}
        />
      ) : firstVisit ? (
        <>
          <TextPreview wizard={wizard} visit={firstVisit} />
          {kind === 'dayBefore' ? null : <EmailPreview wizard={wizard} visit={firstVisit} />}
        </>
      ) : null}
    </SheetContent>
  );
}

interface PreviewProps {
  wizard: NotifyWizard;
  /** The first ticked visit. */
  visit: NotifyVisit;
}

function TextPreview({ wizard, visit }: PreviewProps) {
  const { kind, serverTemplate } = wizard;
  const { clientId, jobId, eta } = visit;
  const request = useSameValue<SmsRequest | null>(
    serverTemplate && { clientId, template: serverTemplate, jobId, eta },
  );
  const { data: served } = useLoad(async () => request && previewServerSms(request), [request]);
  return (
    <Preview
      title={t('notify.previewText', { name: visit.name })}
      text={served?.body ?? phoneWording(visit, kind, wizard)}
    />
  );
}

function EmailPreview({ wizard, visit }: PreviewProps) {
  const { kind, previousDates } = wizard;
  const emailed = wizard.visits.find(canEmail);
  const request = useSameValue(
    emailed && {
      jobIds: [emailed.jobId],
      customNote: '',
      ...(kind === 'reschedule' && { isReschedule: true, previousDates }),
      etas: emailed.eta ? { [emailed.jobId]: emailed.eta } : {},
    },
  );
  const { data: email } = useLoad(async () => request && previewBookingEmail(request), [request]);
  return email && emailed ? (
    <Preview
      title={t('notify.previewEmail', { name: emailed.name })}
      text={`${email.subject}\n\n${email.text}`}
    />
  ) : (
    <Preview
      title={t('notify.previewEmail', { name: visit.name })}
      text={t('phase6.bookingPreview', {
        name: visit.name,
        date: shortDay(visit.date),
        time: timeLabel(visit) ?? t('phase6.timeUnconfirmed'),
        note: '',
      })}
    />
  );
}
