import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { isOwner } from '@/core/identity';
import { dayAndMonth } from '@/i18n/dates';
import { t, tPlural } from '@/i18n/messages';
import { TonedLine } from '../../ui/TonedLine';
import type { ServerSmsStatus } from '../../serverSmsAnswers';
import { openPurchaseDestination, useStorePurchase } from '../../storePurchase';
import { creditsMeter, creditsWarning } from '../smsCredits';

/** The credits that are left, and a button to buy more when they run low. */
export function TextCredits({ status }: { status: ServerSmsStatus }) {
  const { usage, packs } = status;
  const texts = useTextStyles();
  const warning = creditsWarning(status);
  return (
    <>
      <CreditsUsed status={status} />
      {packs.left > 0 ? <Text style={texts.body}>{t('sms.leftAll', { left: usage.left })}</Text> : null}
      {warning ? (
        <>
          <TonedLine {...warning} />
          <MoreCredits isOffered={!!status.packOffer} />
        </>
      ) : null}
    </>
  );
}

export function CreditsUsed({ status: { usage, packs } }: { status: ServerSmsStatus }) {
  const texts = useTextStyles();
  return (
    <>
      <Text style={texts.body}>{t('sms.usage', { used: usage.used, limit: usage.limit })}</Text>
      <Meter usage={usage} />
      <Text style={texts.hint}>{t('sms.longTextNote')}</Text>
      {packs.left > 0 ? (
        <Text style={texts.body}>
          {t('sms.packLeft', { count: packs.left, date: dayAndMonth(packs.lastDay) })}
        </Text>
      ) : null}
      {packs.waiting > 0 ? (
        <TonedLine tone="warning" text={tPlural('sms.waitingForCredits', packs.waiting)} />
      ) : null}
    </>
  );
}

function Meter({ usage }: Pick<ServerSmsStatus, 'usage'>) {
  const colors = useTheme();
  const { percent, color } = creditsMeter(usage);
  return (
    <View
      role="progressbar"
      aria-label={t('sms.usage', { used: usage.used, limit: usage.limit })}
      aria-valuemin={0}
      aria-valuemax={usage.limit}
      aria-valuenow={usage.used}
      style={[styles.track, { backgroundColor: colors.bgSecondary }]}
    >
      <View style={[styles.bar, { width: `${percent}%`, backgroundColor: colors[color] }]} />
    </View>
  );
}

function MoreCredits({ isOffered }: { isOffered: boolean }) {
  const isAllowed = useStorePurchase();
  const [failure, setFailure] = useState('');
  return (
    <>
      {isAllowed && isOffered && isOwner() ? <BuyButton onFailure={setFailure} /> : null}
      <InlineError message={failure} />
    </>
  );
}

/** `MoreCredits` removes the button while the app is in the background, so it isn't busy when the user returns. */
function BuyButton({ onFailure }: { onFailure: (message: string) => void }) {
  const texts = useTextStyles();
  const [isOpening, whileOpening] = useBusy();

  const buy = () =>
    whileOpening(async () => {
      onFailure('');
      if (!(await openPurchaseDestination('texts'))) onFailure(t('yourPlan.openFailed'));
    });

  return (
    <>
      <Button
        label={t(isOpening ? 'sms.buyOpening' : 'yourPlan.textsWebsite')}
        disabled={isOpening}
        onPress={() => void buy()}
      />
      <Text style={texts.hint}>{t('yourPlan.textsWebsiteNote')}</Text>
    </>
  );
}

const styles = StyleSheet.create({
  track: { height: Spacing.sm, borderRadius: Spacing.xs, overflow: 'hidden' },
  bar: { height: '100%' },
});
