/*
 * Shows one line of the member's hours with the correction proposed for it and the owner's last
 * answer. lineState works out from the drafts and requests which of these apply, and the parts
 * below only display its result. Tapping the line opens it for editing through the shared hours
 * object, which also discards drafts. A proposal and an answer don't appear together, because
 * lineState gives an answer only when nothing is proposed.
 */
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { boldText, Radius, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { HoursLine, HoursRequest, HoursValues } from '../types';
import {
  durationHeading,
  hoursDuration,
  hoursKind,
  hoursMinutes,
  hoursSource,
  hoursSpan,
  requestStatus,
} from '../words';
import { type LineState, lineState, mayEndLater } from './lineState';
import type { MyHours } from './useMyHours';

interface Props {
  line: HoursLine;
  hours: MyHours;
}

/** What is recorded, what the member has proposed in its place, and what the owner said. */
export function LineView({ line, hours }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { week, drafts, sendingDay, zone } = hours;
  // Until a week is there, the line is judged by its drafts alone. The sending flag is set for any
  // day, so no line can be edited while one day is on its way.
  const state = lineState(line, drafts, week?.requests ?? [], !!sendingDay);
  const { draft, answered, canEdit } = state;
  const { recorded, targetKind } = line;
  // The title is an empty string when the backend has no label, which is why this isn't a test for
  // null.
  const title = line.title || t('crewHours.shift');
  // The button fills the row and comes first, so it lies under the texts, whose style lets touches
  // fall through to it. Take that style away and a tap on the words would do nothing. Discarding
  // is offered only in the state "draft", since in another state the correction may have reached
  // the owner already.
  return (
    <View style={styles.line}>
      <View style={styles.main}>
        {/* Below the texts, so that screen readers read those too. */}
        <Pressable
          role="button"
          aria-label={t('crewHours.editLine', { name: title })}
          disabled={!canEdit}
          onPress={() => hours.setEditing(line)}
          style={({ pressed }) => [StyleSheet.absoluteFill, pressed && styles.pressed]}
        />
        <View style={styles.texts}>
          <Text style={styles.label}>{title}</Text>
          <Text style={styles.hint}>
            {hoursKind(targetKind)} · {hoursSource(line.source)}
          </Text>
          <Text style={styles.body}>{hoursSpan(recorded, zone)}</Text>
          <Text style={styles.body}>
            {durationHeading(targetKind)}: {hoursMinutes(hoursDuration(recorded))}
          </Text>
          {targetKind === 'shift' ? null : <PresenceAndWork recorded={recorded} />}
        </View>
        {canEdit ? (
          // The view lets touches through to the button behind it. On Android, a text alone can't do that.
          <View aria-hidden style={styles.passive}>
            <Text style={styles.edit}>{t('common.edit')}</Text>
          </View>
        ) : null}
      </View>
      {line.running ? <Text style={styles.hint}>{t('crewHours.stillRunning')}</Text> : null}
      {mayEndLater(line) ? <Text style={styles.warning}>{t('crewHours.mayExtend')}</Text> : null}
      <Proposal line={line} state={state} zone={zone} />
      {draft?.state === 'draft' ? (
        <LinkButton
          label={t('crewHours.discardDraft')}
          disabled={!!sendingDay}
          onPress={() => void hours.discard(draft)}
        />
      ) : null}
      {answered ? <Answer request={answered} /> : null}
    </View>
  );
}

function PresenceAndWork({ recorded }: { recorded: HoursValues }) {
  const styles = useThemedStyles(makeStyles);
  const worked = hoursDuration(recorded);
  // Without a duration there is nothing to split into presence and work.
  if (worked === null) return null;
  // The break is added back to the time worked: 450 minutes of work and a break of 30 give 480
  // minutes of presence.
  const presence = worked + recorded.breakMinutes;
  return <Text style={styles.hint}>{t('crewHours.presenceAndWork', { presence, worked })}</Text>;
}

interface ProposalProps {
  line: HoursLine;
  state: LineState;
  zone: string;
}

function Proposal({ line, state: { draft, pending, proposed }, zone }: ProposalProps) {
  const styles = useThemedStyles(makeStyles);
  // Neither a draft nor a pending request exists for this line.
  if (!proposed) return null;
  const { recorded, targetKind } = line;
  // Shown for lines other than shifts, even when both numbers are equal.
  const breaks = { before: recorded.breakMinutes, after: proposed.breakMinutes };
  // A draft goes before a pending request in the status and the reason, in the same order in which
  // lineState picks the proposed values, so the texts belong to the times above them. The note
  // that the record changed comes from the pending request alone.
  return (
    <View style={styles.proposal}>
      <Text style={styles.proposed}>
        {t('crewHours.proposed')}: {hoursSpan(proposed, zone)}
      </Text>
      <Text style={styles.proposalText}>
        {hoursMinutes(hoursDuration(recorded))} → {hoursMinutes(hoursDuration(proposed))}
      </Text>
      {targetKind === 'shift' ? null : (
        <Text style={styles.proposalText}>{t('crewHours.breakChange', breaks)}</Text>
      )}
      <Text style={styles.proposed}>{t(draft ? 'crewHours.notSent' : 'crewHours.awaitingOwner')}</Text>
      <Text style={styles.proposalText}>{(draft ?? pending)?.reason}</Text>
      {pending?.conflict ? <Text style={styles.proposed}>{t('crewHours.recordChanged')}</Text> : null}
    </View>
  );
}

function Answer({ request }: { request: HoursRequest }) {
  const styles = useThemedStyles(makeStyles);
  // A conflict is shown as a warning even if the request was approved.
  const isBad = request.conflict || request.status === 'rejected';
  // Dropping empty parts before joining keeps a separator from dangling when the owner gave no
  // reason.
  return (
    <Text style={isBad ? styles.warning : styles.hint}>
      {[requestStatus(request), request.reviewReason].filter(Boolean).join(' · ')}
    </Text>
  );
}

/**
 * Both views over the edit button have pointerEvents set to none here; the button depends on it to
 * receive touches.
 */
const makeStyles = (colors: ThemePalette) => {
  // The spreads below take these as a base, so weight and colour have to come after them to win.
  const { label, hint, body } = textStyles(colors);
  return StyleSheet.create({
    line: {
      gap: Spacing.xs,
      paddingTop: Spacing.sm,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
    },
    main: { flexDirection: 'row', gap: Spacing.sm },
    pressed: { backgroundColor: colors.bgSecondary },
    texts: { flex: 1, gap: 2, pointerEvents: 'none' },
    passive: { pointerEvents: 'none' },
    label,
    hint,
    body,
    edit: { ...boldText(15), color: colors.primary },
    warning: { ...hint, ...boldText(14), color: colors.warningText },
    proposal: { gap: 2, padding: Spacing.md, borderRadius: Radius.md, backgroundColor: colors.warningBg },
    proposed: { ...boldText(15), color: colors.warningText },
    proposalText: { ...hint, color: colors.warningText },
  });
};
