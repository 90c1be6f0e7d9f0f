import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Icon, type IconName } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { money } from '@/core/money';
import { useLanguage } from '@/i18n/language';
import { frequencyLabel, t } from '@/i18n/messages';
import { WorkCardHeader, WorkCardStatusBadge, workCardStyles } from '@/run/cards/cardFrame';
import type { AutoPayState, SeasonalAgreement } from '../../types';
import { SeasonBar } from './SeasonBar';
import { isRunning, STAGE_COLOR, stageLabel, stageLine } from './stages';

interface Props {
  agreement: SeasonalAgreement;
  /** The state of the agreement's contract, in words. */
  contractLine?: string;
  /** Shows the service instead of the name, on the client's own page. */
  hideClient?: boolean;
  onPress: () => void;
  onBookFirstVisit?: () => void;
}

export function SeasonalCard({ agreement, hideClient, onPress, onBookFirstVisit, ...more }: Props) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const { client, workAt, stage, serviceType } = agreement;
  const title = hideClient ? serviceType : client?.name || t('quotes.unknownClient');
  const amount = money(agreement.monthlyAmountCents);
  const cadence = `${frequencyLabel(agreement.frequency)} · ${t('seasonals.visitCount', { count: agreement.totalVisits })}`;

  return (
    <View
      style={[
        workCardStyles.surface,
        styles.card,
        stage === 'attention' && styles.attention,
        stage === 'ended' && styles.ended,
      ]}
    >
      {/* The button lies behind the texts, or a screen reader would read only its short name. */}
      <Pressable
        role="button"
        aria-label={`${title}, ${stageLabel(stage)}, ${amount} ${t('seasonals.perMonth')}`}
        onPress={onPress}
        style={({ pressed }) => [StyleSheet.absoluteFill, styles.button, pressed && styles.pressed]}
      />
      <View accessible style={styles.body}>
        <WorkCardHeader>
          <View style={workCardStyles.identity}>
            <Text numberOfLines={2} style={styles.title}>
              {title}
            </Text>
            {hideClient ? null : <Text style={styles.service}>{serviceType}</Text>}
            {workAt ? <Text style={styles.detail}>{workAt}</Text> : null}
            <Text style={hideClient ? styles.service : styles.detail}>{cadence}</Text>
            <Text style={[styles.line, stage === 'attention' && styles.overdue]}>{stageLine(agreement)}</Text>
          </View>
          <View style={[workCardStyles.trailing, styles.trailing]}>
            <Text style={styles.title}>
              {amount}
              <Text style={styles.detail}>{t('seasonals.perMonthShort')}</Text>
            </Text>
            <WorkCardStatusBadge label={stageLabel(stage)} color={STAGE_COLOR[stage]} />
          </View>
          <Icon name="chevron-forward" size={18} color={styles.detail.color} />
        </WorkCardHeader>
        <Progress agreement={agreement} />
        <Facts agreement={agreement} {...more} />
      </View>
      {stage === 'book' && onBookFirstVisit ? (
        <Button
          variant="success"
          icon="calendar-outline"
          label={t('seasonals.bookFirstVisit')}
          onPress={onBookFirstVisit}
          style={styles.book}
        />
      ) : null}
    </View>
  );
}

function Progress({ agreement }: Pick<Props, 'agreement'>) {
  const styles = useThemedStyles(makeStyles);
  const { stage, planId } = agreement;
  if (stage !== 'active' && stage !== 'attention' && !(stage === 'ended' && planId)) return null;
  const visits = { done: agreement.visitsCompleted, total: agreement.totalVisits };
  const bills = { paid: agreement.paidBills, total: agreement.totalPayments };
  return (
    <View style={styles.progress}>
      <View style={styles.counts}>
        <Text style={styles.detail}>{t('seasonals.visitsProgress', visits)}</Text>
        <Text style={styles.detail}>{t('seasonals.billsProgress', bills)}</Text>
      </View>
      <SeasonBar agreement={agreement} />
    </View>
  );
}

function Facts({ agreement, contractLine }: Pick<Props, 'agreement' | 'contractLine'>) {
  const styles = useThemedStyles(makeStyles);
  const { autoPay } = agreement;
  if (!isRunning(agreement) && !contractLine) return null;
  return (
    <View style={styles.facts}>
      {isRunning(agreement) ? (
        <Fact icon={autoPay === 'on' ? 'card-outline' : 'link-outline'} text={paymentText(autoPay)} />
      ) : null}
      {contractLine ? <Fact icon="document-text-outline" text={contractLine} /> : null}
    </View>
  );
}

function paymentText(autoPay: AutoPayState | null): string {
  if (autoPay === 'on') return t('seasonals.payAutoPay');
  return t(autoPay === 'paused' ? 'seasonals.payAutoPayPaused' : 'seasonals.payPayNow');
}

function Fact({ icon, text }: { icon: IconName; text: string }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <View style={styles.fact}>
      <Icon name={icon} size={14} color={styles.detail.color} />
      <Text style={styles.factText}>{text}</Text>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) => {
  const detail = { ...boldText(13), color: colors.textSecondary };
  return StyleSheet.create({
    card: { marginBottom: 10, borderColor: colors.border, backgroundColor: colors.bgCard },
    attention: { borderWidth: 1, borderColor: colors.danger, backgroundColor: colors.dangerBg },
    ended: { opacity: 0.6 },
    button: { borderRadius: Radius.lg },
    pressed: { backgroundColor: colors.bgSecondary },
    body: { gap: 10, padding: 12, pointerEvents: 'none' },
    title: textStyles(colors).title,
    service: { ...boldText(14), color: colors.textSecondary },
    detail,
    line: { ...boldText(14), marginTop: Spacing.xs, color: colors.textPrimary },
    overdue: { color: colors.dangerText },
    trailing: { gap: Spacing.xs },
    progress: { gap: 6 },
    counts: {
      flexDirection: 'row',
      flexWrap: 'wrap',
      justifyContent: 'space-between',
      columnGap: Spacing.md,
    },
    facts: { flexDirection: 'row', flexWrap: 'wrap', columnGap: Spacing.md, rowGap: Spacing.xs },
    fact: { flexShrink: 1, flexDirection: 'row', alignItems: 'center', gap: Spacing.xs },
    factText: { ...detail, flexShrink: 1 },
    book: { marginHorizontal: 12, marginBottom: 12 },
  });
};
