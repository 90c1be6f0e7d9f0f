import { useState } from 'react';
import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { FigureRow } from '@/app/ui/FigureRow';
import { InlineError } from '@/app/ui/InlineError';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { useBusy } from '@/app/ui/useOneAtATime';
import { confirmDialog } from '@/core/dialogs';
import { t } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';
import type {
  PortalClient,
  PortalInvoice,
  PortalRefusal,
} from '../../../../supabase/functions/client-portal/wire';
import { type FoundBusiness, requestAutopaySetupPage, stopAutopay } from '../portalData';

/** States of invoices that the client has to pay themselves. */
const LEFT_TO_CLIENT: PortalInvoice['standing'][] = ['due', 'overdue', 'failed'];
/** Refusals because the client no longer has this e-mail address, or because the session has ended. */
const SHUT_OUT: PortalRefusal['code'][] = ['access_denied', 'not_signed_in'];
const STATES = {
  on: 'portal.pays',
  paused: 'portal.paused',
  stopped: 'portal.stopped',
  off: 'portal.offer',
} as const;

interface Props {
  session: string;
  business: FoundBusiness;
  client: PortalClient;
  reload: () => Promise<void>;
}

export function AutopayPart({ session, business, client, reload }: Props) {
  const texts = useTextStyles();
  const { state, method, limit, canSetUp } = client.autopay;
  const { name } = business;

  async function stop(): Promise<string> {
    const isSure = await confirmDialog({
      title: t('portal.stopTitle', { business: name }),
      message: t('portal.stopBody', { business: name }),
      confirmText: t('portal.stop'),
      destructive: true,
    });
    if (!isSure) return '';
    const answer = await stopAutopay(session, business, client.id).catch(() => null);
    const isShutOut = answer?.success === false && SHUT_OUT.includes(answer.code);
    // After a reload, the page would have no place for this message.
    if (isShutOut) return t('portal.stopRefused', { business: name });
    await reload();
    return answer?.success ? '' : t('portal.stopFailed');
  }

  async function setUp(): Promise<string> {
    const answer = await requestAutopaySetupPage(session, business, client.id).catch(() => null);
    if (answer?.success) {
      sitePage.goTo(answer.url);
      return '';
    }
    await reload();
    return t(answer ? 'clientPage.autopayUnavailable' : 'clientPage.payFailed');
  }

  if (state === 'off' && !canSetUp) return null;
  const isLeftToPay = client.owed.some(({ standing }) => LEFT_TO_CLIENT.includes(standing));
  const words = state === 'on' && isLeftToPay ? 'portal.paysNext' : STATES[state];
  const account = method && [method.brand, method.last4 && `•••• ${method.last4}`].filter(Boolean).join(' ');
  return (
    <Section level={2} title={t('portal.autopay')}>
      <Text style={texts.body}>{t(words, { business: name })}</Text>
      {account ? (
        <FigureRow label={t(method.kind === 'card' ? 'portal.card' : 'portal.bankAccount')} value={account} />
      ) : null}
      {limit ? <FigureRow label={t('portal.limit')} value={t('portal.limitEach', { limit })} /> : null}
      {canSetUp ? <Action key="set up" label={t('portal.setUp')} act={setUp} /> : null}
      {state === 'on' || state === 'paused' ? (
        <Action key="stop" label={t('portal.stop')} act={stop} />
      ) : null}
    </Section>
  );
}

/** `act` returns what went wrong, or an empty text. */
function Action({ label, act }: { label: string; act: () => Promise<string> }) {
  const [isBusy, whileBusy] = useBusy();
  const [problem, setProblem] = useState('');
  const onPress = () =>
    whileBusy(async () => {
      setProblem('');
      setProblem(await act());
    });
  return (
    <>
      <InlineError message={problem} />
      <Button variant="quiet" label={label} busy={isBusy} onPress={() => void onPress()} />
    </>
  );
}
