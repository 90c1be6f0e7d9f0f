import { useState } from 'react';
import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { isOwner } from '@/core/identity';
import { t } from '@/i18n/messages';
import { hasSmsInterest, recordSmsInterest } from '../smsInterest';

/** Where we don't text clients yet, the owner can ask to be told when we do. */
export function ComingSoon() {
  const texts = useTextStyles();
  return (
    <Section title={t('sms.comingSoonTitle')}>
      <Text style={texts.quiet}>{t('sms.comingSoonBody')}</Text>
      {isOwner() ? <Interest /> : <Text style={texts.hint}>{t('sms.comingSoonOwnerOnly')}</Text>}
    </Section>
  );
}

function Interest() {
  const texts = useTextStyles();
  const { data: hadAsked } = useLoad(hasSmsInterest, []);
  const [outcome, setOutcome] = useState<'noted' | 'failed'>();
  const [isSaving, whileSaving] = useBusy();

  const ask = () =>
    whileSaving(async () => {
      setOutcome(undefined);
      setOutcome((await recordSmsInterest()) ? 'noted' : 'failed');
    });

  if (hadAsked || outcome === 'noted') return <Text style={texts.body}>{t('sms.notifyDone')}</Text>;
  return (
    <>
      <Button
        label={t(isSaving ? 'sms.notifySaving' : 'sms.notifyMe')}
        disabled={isSaving || hadAsked === undefined}
        onPress={() => void ask()}
      />
      <InlineError message={outcome === 'failed' ? t('sms.notifyFailed') : null} />
    </>
  );
}
