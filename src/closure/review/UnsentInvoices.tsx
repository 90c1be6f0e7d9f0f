import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon } from '@/app/ui/Icon';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { humanizeDbError } from '@/core/dbErrors';
import { toastError } from '@/core/dialogs';
import { briefDay } from '@/i18n/dates';
import { t, tPlural } from '@/i18n/messages';
import { isInvoiced } from '@/jobs/toInvoice';
import { resendExistingInvoice } from '@/invoicing/resend/resendInvoice';
import type { ReviewedJob } from './reviewedJob';
import { ReviewRow } from './ReviewRow';

interface Props<Job> {
  jobs: Job[];
  /** Called when the user has sent one of the invoices. */
  onChange: (change: (jobs: Job[]) => Job[]) => void;
}

/**
 * Invoices of a batch that the user has to text or share. They can be sent again, as the app can't tell whether they
 * were sent.
 */
export function UnsentInvoices<Job extends ReviewedJob>({ jobs, onChange }: Props<Job>) {
  const styles = useThemedStyles(makeStyles);
  if (!jobs.length) return null;
  const markSent = (id: string) =>
    onChange((rows) => rows.map((row) => (row.id === id ? { ...row, payment_status: 'invoiced' } : row)));
  return (
    <View style={styles.list}>
      <UnsentWarning count={jobs.filter((job) => !isInvoiced(job)).length} />
      {jobs.map((job) => (
        <ReviewRow
          key={job.id}
          job={job}
          isCharge={isInvoiced(job)}
          notes={{ date: job.scheduled_date ? briefDay(job.scheduled_date) : '' }}
          buttons={<SendButton job={job} onSent={() => markSent(job.id)} />}
        />
      ))}
    </View>
  );
}

function SendButton({ job, onSent }: { job: ReviewedJob; onSent: () => void }) {
  const [isBusy, whileBusy] = useBusy();
  async function send(): Promise<void> {
    try {
      if (await resendExistingInvoice(job.invoice_id!, undefined, job.id)) onSent();
    } catch (failure) {
      toastError(humanizeDbError(failure, t('invoices.resendFailed')));
    }
  }
  const wasSent = isInvoiced(job);
  return (
    <Button
      variant={wasSent ? 'quiet' : 'main'}
      label={t(wasSent ? 'common.resend' : 'common.send')}
      busy={isBusy}
      style={{ margin: Spacing.sm, marginLeft: 0 }}
      onPress={() => void whileBusy(send)}
    />
  );
}

export function UnsentWarning({ count }: { count: number }): ReactNode {
  const styles = useThemedStyles(makeStyles);
  if (!count) return null;
  return (
    <View style={styles.warning}>
      <Icon name="call-outline" size={18} color={styles.warningText.color} />
      <Text style={styles.warningText}>{tPlural('dayClosure.notSent', count)}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    list: { alignSelf: 'stretch' },
    warning: {
      flexDirection: 'row',
      gap: Spacing.sm,
      marginVertical: Spacing.sm,
      padding: 12,
      borderRadius: Radius.md,
      backgroundColor: colors.warningBg,
    },
    warningText: { ...boldText(14), flex: 1, color: colors.warningText },
  });
