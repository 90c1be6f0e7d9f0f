import { Pressable, StyleSheet, Text, type TextStyle, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { boldText, Colors, Spacing } from '@/app/ui/theme';
import { getCachedHasOperators } from '@/core/identity';
import { amountText } from '@/core/money';
import { isOneOf, SETTLED_STATES } from '@/core/states';
import { t } from '@/i18n/messages';
import { billedAmount } from '@/invoicing/sheetEntries';
import { AutopayMark, WorkCardHeader, WorkCardStatusBadge, workCardStyles } from '../cardFrame';
import { CrewAvatarStack } from '../crewColors';
import { startText } from '../workTexts';
import { type Card, openClient } from './card';
import { CardTags, ScheduleWarnings } from './cardTags';
import { peopleOf } from './cardTexts';
import { useRowActions } from '../swipeRow';
import { DragGrip } from './dragging';
import { TimerPill } from './timerControls';
import type { RunJob } from './types';

export function CardHeader({ card, onMenu }: { card: Card; onMenu: () => void }) {
  const { item, crew, slim, closed } = card;
  const rowActions = useRowActions();
  return (
    <View style={styles.header}>
      <View style={styles.top}>
        {card.drag && !slim ? <DragGrip card={card} /> : null}
        <ClientLine card={card} />
        {crew ? null : <Price job={item} />}
        {slim ? null : (
          <IconButton
            {...rowActions}
            icon="ellipsis-vertical"
            color={Colors.textPrimary}
            label={t('jobCard.cardActions')}
            onPress={onMenu}
            style={styles.menu}
          />
        )}
      </View>
      <WorkCardHeader style={styles.details}>
        <ServiceLine card={card} />
        {!crew && getCachedHasOperators() ? <People job={item} /> : null}
        <View style={styles.trailing}>
          {slim ? null : <TimerPill card={card} />}
          {closed && !crew ? <Status card={card} /> : null}
        </View>
      </WorkCardHeader>
      <CardTags card={card} />
      <ScheduleWarnings card={card} />
    </View>
  );
}

function ClientLine({ card }: { card: Card }) {
  const { item, crew, slim, closed } = card;
  const name = item.clientName || t('quotes.unknownClient');
  return (
    <View style={styles.client}>
      {crew || slim ? (
        <Text numberOfLines={2} style={[styles.name, closed && styles.struck]}>
          {name}
        </Text>
      ) : (
        <Pressable
          role="button"
          onPress={() => openClient(card)}
          style={[workCardStyles.clientChip, closed && styles.chipOnTint]}
        >
          <Text numberOfLines={2} style={styles.name}>
            {name}
          </Text>
        </Pressable>
      )}
      {item.has_authority && !crew ? <AutopayMark /> : null}
      {item.preferWhatsApp ? (
        <View role="img" aria-label="WhatsApp">
          <Icon name="logo-whatsapp" size={18} color={Colors.whatsapp} />
        </View>
      ) : null}
    </View>
  );
}

function ServiceLine({ card: { item, timer } }: { card: Card }) {
  return (
    <Text style={styles.service}>
      {`${item.service_type || t('term.job')} • ${item.duration_minutes}m`}
      <ServicePart text={startText(item)} style={styles.start} />
      <ServicePart text={timer.spentText} style={styles.spent} />
    </Text>
  );
}

/** Keeps its text on one line, such as "1h 5m". */
function ServicePart({ text, style }: { text: string | null; style: TextStyle }) {
  if (!text) return null;
  return (
    <>
      {' • '}
      <Text style={style}>{text.replaceAll(' ', '\u00A0')}</Text>
    </>
  );
}

const People = ({ job }: { job: RunJob }) => (
  <View style={styles.people}>
    <CrewAvatarStack people={peopleOf(job)} />
  </View>
);

function Price({ job }: { job: RunJob }) {
  const isCovered =
    job.has_prepaid && job.status === 'pending' && !isOneOf(SETTLED_STATES, job.payment_status);
  return (
    <View style={workCardStyles.trailing}>
      <Text style={[styles.price, isCovered && styles.struck]}>{amountText(billedAmount(job))}</Text>
      {isCovered ? <Text style={styles.prepaid}>{t('jobCard.status.prepaid').toUpperCase()}</Text> : null}
    </View>
  );
}

const Status = ({ card: { status } }: { card: Card }) => (
  <>
    <WorkCardStatusBadge label={status.label} color={status.badgeColor} />
    {status.subLabel ? <Text style={styles.subLabel}>{status.subLabel}</Text> : null}
  </>
);

const styles = StyleSheet.create({
  header: { gap: 6 },
  top: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  menu: { marginLeft: -6, marginRight: -10 },
  client: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: 6 },
  name: { flexShrink: 1, ...boldText(20), lineHeight: 22, color: Colors.textPrimary },
  struck: { textDecorationLine: 'line-through', color: Colors.textSecondary },
  // A long timer text wraps below the service, instead of squeezing it into a narrow column.
  details: { flexWrap: 'wrap', justifyContent: 'flex-end', alignItems: 'center', gap: Spacing.xs },
  people: { marginTop: -Spacing.xs },
  chipOnTint: { backgroundColor: Colors.white },
  trailing: { maxWidth: '100%', alignItems: 'flex-end', gap: 2 },
  service: { flexGrow: 1, flexBasis: 120, ...boldText(16), color: Colors.textSecondary },
  start: { color: Colors.black },
  spent: { ...boldText(14), lineHeight: 20 },
  price: { ...boldText(20), color: Colors.textPrimary },
  prepaid: { ...boldText(12), marginTop: -Spacing.xs / 2, color: Colors.successText },
  subLabel: { ...boldText(13), textAlign: 'right', color: Colors.textSecondary },
});
