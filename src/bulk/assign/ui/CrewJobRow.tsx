/*
 * Draws one job as a checkbox row in the crew assignment flow. The row holds no state: ticks,
 * names, colours and the set of open visits come from `flow`, and a press anywhere on it calls
 * `flow.toggle` with the job's id. The middle column shows the job and its crew, and the right
 * column shows price, payment and an on-site mark.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { amountText } from '@/core/money';
import { canSeeFinances } from '@/core/permissions';
import { t } from '@/i18n/messages';
import { CrewAvatarStack } from '@/run/cards/crewColors';
import { nameOf } from '../../move/summaries';
import { jobDetail, PaymentPill } from '../../move/ui/JobRow';
import { isOnSite, membersOf } from '../jobCrew';
import type { ListedJob } from '../types';
import type { AssignJobsFlowState } from '../useAssignJobsFlow';

/**
 * The price appears only if the viewer may see finances, but the payment pill is rendered either
 * way. The on-site mark uses the same test that makes the plan refuse a new main worker, so such a
 * job can still be ticked here.
 */
export function CrewJobRow({ job, flow }: { job: ListedJob; flow: AssignJobsFlowState }) {
  const { primary, textSecondary, danger, bgCard } = useTheme();
  const styles = useThemedStyles(makeStyles);
  // Sets the icon, its colour and the state announced to screen readers together, so the three
  // can't disagree.
  const isTicked = flow.ticked.has(job.id);
  // A job without a main worker gets an empty list and reads as unassigned, even if a helper id is
  // set. Otherwise the main worker comes first, as in "Al + Bo", and someone in both places is
  // listed once.
  const crew = (job.assigned_to ? membersOf(job) : []).map((id) => ({
    name: flow.nameOf(id),
    color: flow.colorOf(id),
  }));
  return (
    <Pressable role="checkbox" aria-checked={isTicked} onPress={() => flow.toggle(job.id)} style={styles.row}>
      <Icon
        name={isTicked ? 'checkbox' : 'square-outline'}
        size={26}
        color={isTicked ? primary : textSecondary}
      />
      <View style={styles.words}>
        <Text numberOfLines={1} style={styles.label}>
          {nameOf(job)}
        </Text>
        <Text numberOfLines={2} style={styles.hint}>
          {jobDetail(job)}
        </Text>
        {crew.length ? (
          <View style={styles.line}>
            <View aria-hidden>
              <CrewAvatarStack people={crew} size={22} ringColor={bgCard} />
            </View>
            <Text style={styles.hint}>{crew.map(({ name }) => name).join(' + ')}</Text>
          </View>
        ) : (
          <Text style={styles.unassigned}>{t('home.unassigned')}</Text>
        )}
      </View>
      <View style={styles.side}>
        {canSeeFinances() ? <Text style={styles.label}>{amountText(job.price)}</Text> : null}
        <PaymentPill status={job.payment_status} />
        {isOnSite(job, flow.onSite) ? (
          <View style={styles.line}>
            <Icon name="stop-circle" size={14} color={danger} />
            <Text style={styles.onSite}>{t('jobCard.status.onSite')}</Text>
          </View>
        ) : null}
      </View>
    </Pressable>
  );
}

/**
 * `words` takes the width left between the checkbox and the right column. `hint` may shrink, so
 * long crew names wrap beside the avatars instead of running past the row.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm, paddingVertical: Spacing.sm },
    words: { flex: 1 },
    label: textStyles(colors).label,
    hint: { ...textStyles(colors).hint, flexShrink: 1 },
    line: { flexDirection: 'row', alignItems: 'center', gap: Spacing.xs },
    unassigned: { ...textStyles(colors).hint, color: colors.warningText },
    side: { alignItems: 'flex-end', gap: 2 },
    onSite: { ...boldText(13), color: colors.danger },
  });
