/*
 * Shows the owner how many credits are left and sells a pack of more, while other members only
 * read that buying is up to the owner. `BuyTextsPage` decides by role, `Credits` by the texting
 * status, and `Shop` is reached only with an approved one. `Shop` alone uses `usePackPurchase`, so
 * a purchase begun earlier in the tab is followed up only from there. The hook's `news` chooses
 * the notice and blocks the button while a payment is being checked.
 */
import { Text } from 'react-native';
import { openScreen } from '@/app/navigation/ref';
import { MemberPageFrame } from '@/app/site/MemberPageFrame';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { Loading } from '@/app/ui/Loading';
import { Notice } from '@/app/ui/Notice';
import { RetryRow } from '@/app/ui/RetryRow';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import type { Tone } from '@/app/ui/tones';
import { isOwner } from '@/core/identity';
import { amountText, fromCents } from '@/core/money';
import { t, tPlural, type TextKey } from '@/i18n/messages';
import { PACK_DAYS } from '../../../supabase/functions/_shared/sms/wire';
import type { ServerSmsStatus } from '../serverSmsAnswers';
import { CreditsUsed } from '../settings/ui/TextCredits';
import { useFreshSmsStatus } from '../useFreshSmsStatus';
import { usePackPurchase } from './usePackPurchase';

/** The web page on which owners buy more texts. */
export function BuyTextsPage() {
  const texts = useTextStyles();
  return (
    <MemberPageFrame title={t('yourPlan.creditsTitle')}>
      {isOwner() ? <Credits /> : <Text style={texts.body}>{t('yourPlan.ownerOnly')}</Text>}
    </MemberPageFrame>
  );
}

function Credits() {
  const texts = useTextStyles();
  const { status, unavailable, isLoaded, retry } = useFreshSmsStatus();
  // The status is tested before `isLoaded` and `unavailable`, so one that is at hand is shown
  // whatever those two say.
  if (status?.step === 'approved') return <Shop status={status} />;
  if (status) {
    return (
      <>
        <Text style={texts.body}>{t('yourPlan.textsOff')}</Text>
        <Button label={t('menu.settings')} onPress={() => openScreen('Settings')} />
      </>
    );
  }
  // Must come before the reasons below: with no reason known yet, the last return would tell the
  // owner that their country is the obstacle.
  if (!isLoaded) return <Loading />;
  if (unavailable === 'error') return <RetryRow message={t('sms.loadFailed')} onRetry={retry} />;
  return (
    <Text style={texts.body}>{t(unavailable === 'not_open' ? 'yourPlan.notOpen' : 'yourPlan.notHere')}</Text>
  );
}

/**
 * Keyed by the hook's own type, so a new kind of news without a notice here doesn't compile.
 */
const NEWS: Record<NonNullable<ReturnType<typeof usePackPurchase>['news']>, [Tone, TextKey]> = {
  checking: ['quiet', 'yourPlan.checking'],
  paid: ['success', 'yourPlan.packPaid'],
  unpaid: ['quiet', 'yourPlan.packUnpaid'],
  unconfirmed: ['warning', 'yourPlan.packUnconfirmed'],
};

function Shop({ status }: { status: ServerSmsStatus }) {
  const texts = useTextStyles();
  const { news, failure, isOpening, buy } = usePackPurchase();
  // An approved business may have no offer. It still sees its balance, with a sentence in place of
  // the button. An `amountCents` of 2000 makes the button read "Buy for $20".
  const { packOffer } = status;
  // Without news, both names are undefined and no notice is drawn.
  const [tone, text] = news ? NEWS[news] : [];
  return (
    <>
      {tone && text ? <Notice tone={tone} text={t(text)} /> : null}
      <Section title={tPlural('yourPlan.creditsLeft', status.usage.left)}>
        <CreditsUsed status={status} />
      </Section>
      {packOffer ? (
        <Section title={t('yourPlan.packTitle', { credits: packOffer.credits })}>
          <Text style={texts.quiet}>{t('yourPlan.packTerms', { days: PACK_DAYS })}</Text>
          <Button
            label={t('yourPlan.buyPack', { price: amountText(fromCents(packOffer.amountCents)) })}
            busy={isOpening}
            disabled={news === 'checking'}
            onPress={buy}
          />
          <InlineError message={failure} />
        </Section>
      ) : (
        <Text style={texts.body}>{t('yourPlan.noPack')}</Text>
      )}
    </>
  );
}
