import { type ComponentProps, memo } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import type { IconName } from '@/app/ui/Icon';
import { Spacing, useTheme } from '@/app/ui/theme';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { workCardStyles } from './cardFrame';
import type { CardStatus } from './cardStatus';
import { RowButton, SwipeableJobRow } from './swipeRow';
import { type BodyProps, cardLabel, fullCardLabel, WorkCardBody } from './WorkCardBody';
import { ExtraActions, MainButton, SplitButtons } from './workCardButtons';
import { cardColors } from './workCardColors';
import { Marks, marksOf } from './workCardMarks';

interface Props extends BodyProps {
  onPress?: () => void;
  onLongPress?: () => void;
  /** Called by the main button. On a card with the two buttons Done and Invoice, called by Done. */
  onPrimary?: () => void;
  /** Adds a second button, Invoice, to a compact card. */
  onSecondary?: () => void;
  onTimePress?: () => void;
  /** Called by the chip about a failed e-mail, in place of `onPress`. */
  onEmailFailedPress?: () => void;
  swipe?: Pick<ComponentProps<typeof SwipeableJobRow>, 'registry' | 'left' | 'right' | 'activateOnOpen'>;
  /** The button of a "line" card shows its text too. */
  showLineActionLabel?: boolean;
  /** For a list whose cards would sound alike to a screen reader, such as one client's weekly visits. */
  isSpokenInFull?: boolean;
}

const ACTION_ICONS = new Map<string, IconName>([
  ['done', 'checkmark-circle'],
  ['done_invoice', 'document-text-outline'],
  ['invoice', 'document-text-outline'],
  ['charge', 'card-outline'],
  ['send', 'paper-plane-outline'],
  ['restore', 'arrow-undo'],
  ['schedule', 'calendar-outline'],
  ['book', 'calendar-outline'],
]);

const actionIcon = (action: string): IconName => ACTION_ICONS.get(action) ?? 'eye-outline';

const actionLabel = ({ primary, primaryLabel }: CardStatus) =>
  primaryLabel || t(primary === 'done_invoice' ? 'common.done' : 'phase2.open');

/** A job, invoice, quote or agreement in a list. It does nothing itself: every tap goes to its host. */
export const WorkCard = memo(function WorkCard({ swipe, ...props }: Props) {
  const card = <Card {...props} />;
  return swipe ? (
    <SwipeableJobRow id={props.model.id} {...swipe}>
      {card}
    </SwipeableJobRow>
  ) : (
    card
  );
});

function Card(props: Props) {
  const { model, size, onPress, onLongPress, onPrimary, onSecondary } = props;
  const { hideClient, onClientPress, onAddressPress } = props;
  const { status } = model;
  useLanguage();
  const colors = useTheme();
  const { background, stripe } = cardColors(status, colors);
  const isSplit = size === 'compact' && !!onPrimary && !!onSecondary;
  const presses = { onPress, onLongPress, delayLongPress: 500 };

  // The whole card takes the tap, but only its texts are "the button": a screen reader can't reach a
  // button inside another.
  return (
    <Pressable
      {...presses}
      accessible={false}
      tabIndex={-1}
      style={[
        workCardStyles.surface,
        styles.card,
        sizes[size],
        size !== 'full' && !isSplit && styles.row,
        { backgroundColor: background, borderColor: background, borderLeftColor: stripe },
        (status.state === 'voided' || status.state === 'skipped') && styles.faded,
      ]}
    >
      <View style={styles.content}>
        <RowButton
          {...presses}
          actions={[
            !!onClientPress && !hideClient && { label: t('quotes.viewClient'), onPress: onClientPress },
            !!onAddressPress && { label: t('jobCard.overflow.navigate'), onPress: onAddressPress },
          ]}
          aria-label={(props.isSpokenInFull ? fullCardLabel : cardLabel)(model, hideClient)}
          hitSlop={Spacing.sm}
        >
          <WorkCardBody {...props} />
        </RowButton>
        <ExtraActions
          hasFailedEmail={model.flags.emailFailed}
          onEmailFailedPress={props.onEmailFailedPress ?? onPress}
          onTimePress={props.onTimePress}
        />
        {size === 'full' ? <Marks marks={marksOf(model.flags, colors)} style={styles.marks} /> : null}
      </View>
      {isSplit ? <SplitButtons onDone={onPrimary} onInvoice={onSecondary} /> : null}
      {!isSplit && status.primary && onPrimary ? (
        <MainButton
          status={status}
          size={size}
          icon={actionIcon(status.primary)}
          label={actionLabel(status)}
          showsLabel={size !== 'line' || !!props.showLineActionLabel}
          onPress={onPrimary}
        />
      ) : null}
    </Pressable>
  );
}

const styles = StyleSheet.create({
  card: { gap: Spacing.sm, marginBottom: 10, borderLeftWidth: 4 },
  row: { flexDirection: 'row', alignItems: 'center' },
  content: { flexGrow: 1, flexShrink: 1, minWidth: 0 },
  marks: { marginTop: Spacing.sm },
  faded: { opacity: 0.6 },
});

const sizes = StyleSheet.create({
  full: { minHeight: 190, padding: Spacing.md },
  compact: { minHeight: 88, padding: 12 },
  line: { minHeight: 60, paddingHorizontal: 12, paddingVertical: Spacing.sm },
});
