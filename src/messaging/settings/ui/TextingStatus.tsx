import { useState } from 'react';
import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { Section } from '@/app/ui/Section';
import { SwitchRow } from '@/app/ui/SwitchRow';
import { useTextStyles } from '@/app/ui/textStyles';
import { useBusy } from '@/app/ui/useOneAtATime';
import { isOwner } from '@/core/identity';
import { t } from '@/i18n/messages';
import type { ServerSmsStatus } from '../../serverSmsAnswers';
import { adoptSharedSmsNumber, saveSmsSettings, type SmsSetupResult } from '../../serverSmsSetup';
import { TonedLine } from '../../ui/TonedLine';
import { setupFailure } from '../smsCredits';
import { TextCredits } from './TextCredits';

/** Turns texting on, or shows its status. Only the owner can change anything. */
export function TextingStatus({ status }: { status: ServerSmsStatus }) {
  const { step, sender, usage, needsBusinessName } = status;
  const texts = useTextStyles();
  const [isBusy, whileBusy] = useBusy();
  const [failure, setFailure] = useState('');

  const setUp = (call: () => Promise<SmsSetupResult>) =>
    whileBusy(async () => {
      setFailure('');
      const result = await call();
      if (!result.ok) setFailure(setupFailure(result.error));
    });

  const turnOn = isOwner() ? (
    <>
      {needsBusinessName ? <TonedLine tone="warning" text={t('sms.auNeedsBusinessName')} /> : null}
      <Button
        label={t(isBusy ? 'sms.submitting' : 'sms.auTurnOn')}
        disabled={isBusy || needsBusinessName}
        onPress={() => void setUp(adoptSharedSmsNumber)}
      />
    </>
  ) : (
    <Text style={texts.hint}>{t('sms.ownerOnly')}</Text>
  );

  return (
    <Section title={t('sms.auSectionTitle')}>
      <Text style={texts.quiet}>{t('sms.auSectionDesc', { limit: usage.limit })}</Text>
      <Text style={texts.quiet}>{t('sms.consentLine')}</Text>
      {step !== 'approved' ? turnOn : null}
      {step === 'approved' && sender ? (
        <>
          <Text style={texts.label}>{t('sms.auApprovedTitle', { number: sender.phone_number ?? '' })}</Text>
          {sender.sandbox ? <Text style={texts.hint}>{t('sms.sandboxNote')}</Text> : null}
          <TextCredits status={status} />
          <SwitchRow
            title={t('sms.reminderSwitch')}
            hint={t('sms.reminderSwitchDesc')}
            value={sender.reminders_enabled}
            disabled={isBusy || !isOwner()}
            onChange={(reminders_enabled) => void setUp(() => saveSmsSettings({ reminders_enabled }))}
          />
        </>
      ) : null}
      <InlineError message={failure} />
    </Section>
  );
}
