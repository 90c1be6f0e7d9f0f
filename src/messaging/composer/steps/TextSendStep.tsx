import { Text } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { InlineError } from '@/app/ui/InlineError';
import { LinkButton } from '@/app/ui/LinkButton';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { useLoad } from '@/app/ui/useLoad';
import { useSameValue } from '@/app/ui/useSameValue';
import { resolveBusinessTz } from '@/core/businessDay';
import { t, tPlural } from '@/i18n/messages';
import { nowIn } from '@/core/clock';
import { textSendEnabled } from '../../notify/quickText';
import { canSendLater } from '../../notify/sendLater';
import { SendLaterPicker } from '../../notify/ui/SendLaterPicker';
import { previewServerSms } from '../../serverSms';
import type { ServerSmsStatus } from '../../serverSmsAnswers';
import { Preview } from '../../ui/Preview';
import { TonedLine } from '../../ui/TonedLine';
import { chooseTemplate } from '../moves';
import { openNextText, sendServerTexts } from '../sendTexts';
import { offeredServerTemplate, type ServerRoute, serverRouteOf } from '../serverRoute';
import type { Draft, StepProps } from '../types';
import { Recipients } from '../ui/Recipients';
import { nameOf, sendTimeNote, textPreview } from '../words';

export function TextSendStep({ status, ...props }: StepProps & { status: ServerSmsStatus | null }) {
  const { store, draft } = props;
  const { reachable } = draft;
  const route = serverRouteOf(draft, status, nowIn(resolveBusinessTz()));
  const request = useSameValue(route?.previewRequest ?? null);
  const { data: served } = useLoad(async () => request && previewServerSms(request), [request]);

  return (
    <>
      <Recipients headline={tPlural('phaseB2.textClients', reachable.length)} draft={draft} />
      <Preview
        title={
          served && reachable.length > 1
            ? t('sms.previewFor', { name: nameOf(reachable[0]) })
            : t('phase6.preview')
        }
        text={served?.body ?? textPreview(draft)}
      />
      {offeredServerTemplate(draft, status) ? (
        <Section title={t('sms.routeLabel')}>
          <ChipRow label={t('sms.routeLabel')}>
            <Chip
              label={t('sms.sendForMe')}
              selected={!!route}
              disabled={draft.position > 0}
              onPress={() => store.set({ route: 'server' })}
            />
            <Chip
              label={t('sms.openMessages')}
              selected={!route}
              onPress={() => store.set({ route: 'phone' })}
            />
          </ChipRow>
          {route ? <ServerTerms route={route} count={reachable.length} /> : null}
        </Section>
      ) : null}
      {route ? <ByServer {...props} route={route} /> : <ByPhone {...props} />}
    </>
  );
}

function ServerTerms({ route: { status, isShortOfCredits }, count }: { route: ServerRoute; count: number }) {
  const texts = useTextStyles();
  const { left, limit } = status.usage;
  const credits = status.packs.left > 0 ? t('sms.leftAll', { left }) : t('sms.left', { left, limit });
  return (
    <>
      <Text style={texts.hint}>
        {t(status.country === 'AU' ? 'sms.sendForMeDetailAu' : 'sms.sendForMeDetail')}
      </Text>
      <Text style={texts.hint}>{t('sms.standardWording')}</Text>
      <TonedLine
        tone={isShortOfCredits ? 'warning' : 'success'}
        text={`${tPlural('sms.willUse', count)} ${credits}`}
      />
      {isShortOfCredits ? <TonedLine tone="warning" text={t('sms.notEnough')} /> : null}
    </>
  );
}

/** `label`, unless a send is running or nobody has a phone number. */
function labelOr(label: string, { send, reachable }: Draft): string {
  if (send === 'sending') return t('phase6.sending');
  return reachable.length ? label : t('phaseB2.addPhoneToContinue');
}

function ByServer({ store, draft, route }: StepProps & { route: ServerRoute }) {
  const { plans, status } = route;
  const texts = useTextStyles();
  const count = draft.reachable.length;
  const note = sendTimeNote(draft.sendLater, plans, count);
  const label = tPlural(plans.firstLater || plans.problem ? 'sms.scheduleButton' : 'sms.sendButton', count);
  return (
    <>
      {canSendLater(route.template) ? (
        <SendLaterPicker
          choice={draft.sendLater}
          picked={draft.picked}
          plans={plans}
          lastVisitDay={route.lastVisitDay}
          now={route.now}
          warnsOfSoftHours={status.country === 'AU'}
          onChange={(sendLater, picked) => store.set({ sendLater, picked })}
        >
          {note ? <Text style={texts.body}>{note}</Text> : null}
        </SendLaterPicker>
      ) : null}
      <InlineError message={draft.error} />
      <Button
        label={labelOr(label, draft)}
        disabled={draft.send !== 'ready' || !route.canSend}
        onPress={() => void sendServerTexts(store, status)}
      />
    </>
  );
}

function ByPhone({ store, draft }: StepProps) {
  const texts = useTextStyles();
  const { reachable, position, template } = draft;
  const count = reachable.length;
  const isReady = draft.send === 'ready';
  const label =
    count === 1 || position > 0
      ? t('phaseB2.openTextOne', { name: nameOf(reachable[position]) })
      : t('phaseB2.openTextMany', { count });

  function openBlank(): void {
    chooseTemplate(store, 'blank');
    void openNextText(store);
  }

  return (
    <>
      <Text style={texts.hint}>{t('phase6.opensPhone')}</Text>
      <InlineError message={draft.error} />
      <Button
        label={labelOr(label, draft)}
        disabled={!isReady || !textSendEnabled(template, draft.body, count)}
        onPress={() => void openNextText(store)}
      />
      {template !== 'blank' && count > 0 && position === 0 ? (
        <LinkButton label={t('phase6.openBlankInstead')} disabled={!isReady} onPress={openBlank} />
      ) : null}
      {position > 0 ? (
        <Text style={texts.hint}>{t('phase6.textProgress', { current: position, total: count })}</Text>
      ) : null}
    </>
  );
}
