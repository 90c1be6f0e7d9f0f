import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Loading } from '@/app/ui/Loading';
import { Sheet } from '@/app/ui/Sheet';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { toneColors } from '@/app/ui/tones';
import { useLoad } from '@/app/ui/useLoad';
import { pause } from '@/core/net';
import { useLanguage } from '@/i18n/language';
import { timeOfDay } from '@/i18n/dates';
import { t, tPlural } from '@/i18n/messages';
import {
  fetchServerSmsStatus,
  mayHaveGone,
  newIdempotencyKey,
  previewServerSms,
  sendServerSms,
  smsReasonText,
  type SmsResult,
  useServerSmsStatus,
} from '@/messaging/serverSms';
import type { ServerSmsStatus } from '@/messaging/serverSmsAnswers';

interface Props {
  visible: boolean;
  onClose: () => void;
  clientId: string;
  clientName: string;
  jobId: string;
  /** The arrival time: "09:15 - 09:30" */
  eta?: string | null;
  /** Hands the text to the user, to send it from their phone. */
  onOpenMessages: () => void;
}

const RETRY_MS = 3000;

/** Previews the "On my way" text to a client, and sends it through the backend. */
export function OnMyWaySheet(props: Props) {
  const { visible, onClose, clientId, jobId, eta } = props;
  useLanguage();
  // A new key for each opening, so that late answers to an earlier one change nothing.
  const [seen, setSeen] = useState({ visible, openings: 0 });
  if (seen.visible !== visible) setSeen({ visible, openings: seen.openings + (visible ? 1 : 0) });
  return (
    <Sheet visible={visible} title={t('sms.onMyWay')} onClose={onClose}>
      <OneText key={[seen.openings, clientId, jobId, eta].join()} {...props} />
    </Sheet>
  );
}

function OneText({ visible, onClose, clientId, clientName, jobId, eta, onOpenMessages }: Props) {
  const styles = useThemedStyles(makeStyles);
  const status = useServerSmsStatus(visible);
  const [request] = useState({ template: 'on_my_way', clientId, jobId, eta } as const);
  const { data: preview } = useLoad(loadPreview, [request]);
  const [isLineWeak, setIsLineWeak] = useState(false);
  const [idempotencyKey, setIdempotencyKey] = useState(newIdempotencyKey);
  const [isSending, setIsSending] = useState(false);
  const [result, setResult] = useState<SmsResult>();
  const outcome = result && outcomeOf(result);
  const hasCredit = (status?.usage.left ?? 0) >= 1;

  async function loadPreview(isOpen: () => boolean) {
    while (isOpen()) {
      try {
        const answer = await previewServerSms(request);
        void fetchServerSmsStatus(); // without a signal, the status may not have loaded either
        return answer;
      } catch {
        setIsLineWeak(true);
        await pause(RETRY_MS);
      }
    }
    return null;
  }

  async function send(): Promise<void> {
    setIsSending(true);
    const answer = await sendServerSms({ ...request, idempotencyKey });
    setIsSending(false);
    void fetchServerSmsStatus(true);
    if (answer.ok || !mayHaveGone(answer.error)) setIdempotencyKey(newIdempotencyKey());
    setResult(answer);
  }

  return (
    <View style={styles.body}>
      <Text style={styles.recipient}>{t('sms.onMyWayTo', { name: clientName })}</Text>
      {preview === undefined && <Loading />}
      {preview === undefined && isLineWeak && <Notice tone="warning" text={t('sms.onMyWayNoLine')} />}
      {preview === null && <Notice tone="danger" text={notSent('internal')} />}
      {preview && <Text style={styles.preview}>{preview.body}</Text>}
      {status && (
        <Text style={[styles.notice, hasCredit ? styles.success : styles.warning]}>{creditsOf(status)}</Text>
      )}
      {outcome && <Notice {...outcome} />}
      {outcome && outcome.tone !== 'danger' ? (
        <Button label={t('common.done')} onPress={onClose} />
      ) : (
        <Button
          label={t(isSending ? 'phase6.sending' : 'sms.onMyWaySend')}
          disabled={isSending || !preview?.body.trim() || !hasCredit}
          onPress={() => void send()}
        />
      )}
      {result?.ok ? null : <Button variant="quiet" label={t('sms.openMessages')} onPress={onOpenMessages} />}
    </View>
  );
}

interface Outcome {
  /** Only with "danger" can the user try again. */
  tone: 'success' | 'warning' | 'danger';
  text: string;
}

function Notice({ tone, text }: Outcome) {
  const styles = useThemedStyles(makeStyles);
  return (
    <Text role="alert" style={[styles.notice, styles[tone]]}>
      {text}
    </Text>
  );
}

const notSent = (code: string) => t('sms.onMyWayFailed', { reason: smsReasonText(code) });

function outcomeOf(result: SmsResult): Outcome {
  if (!result.ok)
    return { tone: result.error === 'outside_hours' ? 'warning' : 'danger', text: notSent(result.error) };
  if (result.status !== 'scheduled' || !result.sendAfter)
    return { tone: 'success', text: t('sms.onMyWaySent') };
  return { tone: 'warning', text: t('sms.onMyWayHeld', { time: timeOfDay(result.sendAfter) }) };
}

function creditsOf({ usage: { left, limit }, packs }: ServerSmsStatus): string {
  return `${tPlural('sms.willUse', 1)} ${t(packs.left > 0 ? 'sms.leftAll' : 'sms.left', { left, limit })}`;
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    body: { gap: 12 },
    recipient: { fontSize: 16, color: colors.textSecondary },
    preview: {
      padding: Spacing.md,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: Radius.md,
      fontSize: 16,
      lineHeight: 22,
      color: colors.textPrimary,
    },
    notice: { ...boldText(15), padding: 12, borderRadius: Radius.sm, overflow: 'hidden' },
    success: toneColors(colors, 'success'),
    warning: toneColors(colors, 'warning'),
    danger: toneColors(colors, 'danger'),
  });
