import { Pressable, StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { boldText, Colors, Radius, Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { realAddress } from '@/core/placeholders';
import { workCardStyles } from '../cardFrame';
import { skipReasonLabel } from '../cardStatus';
import { type Card, CARD_GAP } from './card';
import { CardFooter } from './CardFooter';
import { CardHeader } from './CardHeader';
import { type CardPhotos, PhotoRows } from './cardPhotos';
import { travelText } from './cardTexts';
import type { CardSheets } from './useCardSheets';
import type { MainAction } from './useMainAction';

interface Props {
  card: Card;
  main: MainAction;
  sheets: CardSheets;
  photos: CardPhotos;
}

export function FullCard({ card, main, sheets, photos }: Props) {
  const { item, crew, slim, closed, dragging, status } = card;
  const tint = closed && status.tint ? { backgroundColor: status.tint, borderColor: status.tint } : null;
  return (
    // Hidden from screen readers, which can't reach a button inside another. The menu has its own button.
    <Pressable
      accessible={false}
      tabIndex={-1}
      onPress={slim ? undefined : sheets.openMenu}
      style={[workCardStyles.surface, styles.card, tint, dragging && styles.dragged]}
    >
      {slim ? null : <Travel card={card} />}
      <CardHeader card={card} onMenu={sheets.openMenu} />
      <Address card={card} />
      {slim ? null : <Notes card={card} onEdit={() => sheets.show('note')} />}
      {crew && item.status === 'skipped' && item.skip_reason ? (
        <Text style={styles.skipped}>
          {t('jobCard.skippedReason', { reason: skipReasonLabel(item.skip_reason) })}
        </Text>
      ) : null}
      {slim ? null : <PhotoRows photos={photos} onView={() => sheets.show('photos')} />}
      {slim ? null : <CardFooter card={card} main={main} onCamera={() => sheets.show('camera')} />}
    </Pressable>
  );
}

function Travel({ card }: { card: Card }) {
  const text = travelText(card.item);
  if (!text) return null;
  return (
    <View style={styles.travel}>
      <Icon name="chevron-up" size={14} color={Colors.textSecondary} />
      <Text style={styles.travelText}>{text}</Text>
    </View>
  );
}

function Address({ card: { item, onMap } }: { card: Card }) {
  const address = realAddress(item.address);
  if (!address) return null;
  if (!onMap) return <Text style={styles.plainAddress}>{address}</Text>;
  return (
    <Pressable role="button" onPress={() => onMap()} style={[workCardStyles.address, styles.address]}>
      <Icon name="map-outline" size={20} color={Colors.primary} />
      <Text numberOfLines={1} style={[workCardStyles.addressText, styles.addressText]}>
        {address}
      </Text>
      <Icon name="chevron-forward" size={18} color={Colors.textSecondary} />
    </Pressable>
  );
}

const Notes = ({ card: { item }, onEdit }: { card: Card; onEdit: () => void }) => (
  <>
    {item.notes ? (
      <Pressable role="button" onPress={onEdit} style={[styles.box, styles.note]}>
        <Text style={[styles.heading, { color: Colors.warningText }]}>{t('jobCard.thisVisit')}</Text>
        <Text numberOfLines={6} style={styles.boxText}>
          {item.notes}
        </Text>
      </Pressable>
    ) : null}
    {item.client_instructions ? (
      <View style={[styles.box, styles.instructions]}>
        <Text style={[styles.heading, { color: Colors.primaryDark }]}>{t('jobCard.everyVisit')}</Text>
        <Text style={styles.boxText}>{item.client_instructions}</Text>
      </View>
    ) : null}
  </>
);

const styles = StyleSheet.create({
  card: { marginBottom: CARD_GAP, gap: Spacing.sm, padding: 12, borderWidth: 1 },
  dragged: { opacity: 0.9, backgroundColor: Colors.bgTertiary },
  travel: { flexDirection: 'row', alignItems: 'center', gap: Spacing.xs, marginVertical: -2 },
  travelText: { flexShrink: 1, ...boldText(14), color: Colors.textSecondary },
  address: { minHeight: 48, borderWidth: 1, borderColor: Colors.border },
  addressText: boldText(16),
  plainAddress: { fontSize: 14, lineHeight: 19, color: Colors.textSecondary },
  box: { paddingHorizontal: 10, paddingVertical: Spacing.sm, borderLeftWidth: 3, borderRadius: Radius.sm },
  note: { borderLeftColor: Colors.warning, backgroundColor: Colors.warningBg },
  instructions: { borderLeftColor: Colors.primary, backgroundColor: Colors.infoBg },
  heading: { ...boldText(12), letterSpacing: 0.5 },
  boxText: { fontSize: 15, lineHeight: 20, color: Colors.textPrimary },
  skipped: { ...boldText(15), color: Colors.dangerDark },
});
