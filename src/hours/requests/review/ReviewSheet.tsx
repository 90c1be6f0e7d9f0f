/*
 * Shows one correction request in a sheet and lets the reader approve or decline it. The state
 * lives in `review`: these components draw it and call its methods, and keep nothing themselves.
 * `Body` shows the request and the progress of loading its record, and adds `Decision` only while
 * the request is pending. A decision can be made only once the record is known.
 */
import { ActivityIndicator, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Field } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { RetryRow } from '@/app/ui/RetryRow';
import { Sheet } from '@/app/ui/Sheet';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { dateAndTime } from '@/i18n/dates';
import { t } from '@/i18n/messages';
import type { HoursRequest } from '../types';
import { hoursDuration, hoursMinutes, hoursSource, hoursSpan, requestStatus, workerAndDay } from '../words';
import { HoursRequestComparison } from './HoursRequestComparison';
import type { Review } from './useReview';

interface Props {
  review: Review;
  zone: string;
}

/**
 * The request alone opens the sheet and fills it. `Body` is mounted only when there is one, so the
 * components below needn't handle its absence.
 */
export const ReviewSheet = ({ review, zone }: Props) => (
  <Sheet
    keyboardAware
    ownCloseButton
    visible={!!review.request}
    title={t('crewHours.reviewCorrection')}
    onClose={review.close}
  >
    {review.request ? <Body review={review} request={review.request} zone={zone} /> : null}
  </Sheet>
);

interface BodyProps extends Props {
  request: HoursRequest;
}

/**
 * A failed load shows the retry row in place of the message, and retrying opens the same request
 * again. The notice of a changed record depends on `conflict`, not on the status: a request with
 * status `conflict` shows the notice and then its status instead of the buttons, while a pending
 * one in conflict shows the notice and can still be declined.
 */
function Body({ review, request, zone }: BodyProps) {
  const styles = useThemedStyles(makeStyles);
  const { record, message, isDeciding } = review;
  const { line, createdAt, reason, reviewReason } = request;
  const sentAt = t('crewHours.submittedAt', { time: dateAndTime(createdAt, zone) });
  return (
    <View style={styles.body}>
      <View>
        <Text style={styles.label}>{workerAndDay(request)}</Text>
        <Text style={styles.text}>{line.title || t('crewHours.shift')}</Text>
        <Text style={styles.hint}>
          {hoursSource(line.source)} · {sentAt}
        </Text>
      </View>
      <HoursRequestComparison request={request} zone={zone} />
      <View>
        <Text style={styles.hint}>{t('crewHours.reason')}</Text>
        <Text style={styles.text}>{reason}</Text>
      </View>
      {request.conflict ? <ChangedRecord request={request} zone={zone} /> : null}
      {reviewReason ? <Text style={styles.text}>{reviewReason}</Text> : null}
      {record === 'failed' ? (
        <RetryRow message={t('crewHours.reviewLoadFailed')} onRetry={() => void review.open(request)} />
      ) : (
        <InlineError message={message && t(message)} />
      )}
      {record === 'loading' ? (
        <ActivityIndicator aria-label={t('common.loading')} color={styles.hint.color} />
      ) : null}
      {request.status === 'pending' ? (
        <Decision review={review} request={request} />
      ) : (
        <Text style={styles.warning}>{requestStatus(request)}</Text>
      )}
      <Button variant="quiet" label={t('common.close')} disabled={isDeciding} onPress={review.close} />
    </View>
  );
}

/**
 * `latest` is null if the backend sent no snapshot of the record, which can happen with the status
 * `conflict`. The warning and the advice then appear without the current times.
 */
function ChangedRecord({ request: { latest }, zone }: Omit<BodyProps, 'review'>) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.changed}>
      <Text style={styles.warning}>{t('crewHours.recordChanged')}</Text>
      {latest ? (
        <Text style={styles.changedText}>
          {t('crewHours.currentRecord')}: {hoursSpan(latest, zone)} · {hoursMinutes(hoursDuration(latest))}
        </Text>
      ) : null}
      <Text style={styles.changedText}>{t('crewHours.newRequestNeeded')}</Text>
    </View>
  );
}

/**
 * Offers either a first decision or the retry of an unconfirmed one. The retry passes
 * `unconfirmed` back, and the reason is locked meanwhile so that its text stays as it was.
 * Approval is also blocked by a conflict, as the record no longer matches what the worker
 * corrected; declining stays possible.
 */
function Decision({ review, request }: Omit<BodyProps, 'zone'>) {
  const styles = useThemedStyles(makeStyles);
  const { record, unconfirmed, message, isDeciding } = review;
  // Both `loading` and `failed` switch the controls off, so nobody decides before the record has
  // been loaded.
  const isOff = isDeciding || record !== 'known';
  return (
    <>
      <View style={styles.field}>
        <Text style={styles.hint}>{t('crewHours.declineReason')}</Text>
        <Field
          label={t('crewHours.declineReason')}
          placeholder=""
          lines={2}
          autoCorrect
          maxLength={500}
          value={review.reason}
          editable={!isOff && !unconfirmed}
          onChangeText={review.changeReason}
        />
      </View>
      {unconfirmed && message ? (
        // After a failed load, there is no button here: `RetryRow` above must load the record first.
        record === 'failed' ? null : (
          <Button
            label={t('common.retry')}
            disabled={isOff}
            onPress={() => review.retry(request, unconfirmed)}
          />
        )
      ) : (
        <>
          <Button
            label={t('crewHours.approveCorrection')}
            disabled={isOff || request.conflict}
            busy={isDeciding}
            onPress={() => review.approve(request)}
          />
          <Button
            variant="danger"
            label={t('crewHours.decline')}
            disabled={isOff}
            onPress={() => review.decline(request)}
          />
        </>
      )}
    </>
  );
}

/**
 * The shared `body` text style is named `text` here, since `body` is the sheet's container. `hint`
 * must keep its colour, because the loading indicator reads it. `changedText` sets its own colour
 * after spreading `hint`, or the hint's would remain.
 */
const makeStyles = (colors: ThemePalette) => {
  const { label, body, hint } = textStyles(colors);
  return StyleSheet.create({
    body: { gap: Spacing.md },
    label,
    text: body,
    hint,
    field: { gap: Spacing.xs },
    warning: { ...boldText(15), color: colors.warningText },
    changed: {
      gap: Spacing.xs,
      padding: Spacing.md,
      borderRadius: Radius.md,
      backgroundColor: colors.warningBg,
    },
    changedText: { ...hint, color: colors.warningText },
  });
};
