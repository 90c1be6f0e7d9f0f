import { StyleSheet, Text, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { IconButton } from '@/app/ui/IconButton';
import { Colors, Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { workCardStyles } from '../cardFrame';
import { windowWithinDay } from './arrival';
import { type Card, CARD_GAP } from './card';
import { DragGrip, Lifted } from './dragging';

/** Time in the run that is for no client, such as lunch. */
export function TimeBlock({ card }: { card: Card }) {
  const { item, slim, onCompleteDone } = card;
  return (
    <Lifted card={card}>
      <View style={[workCardStyles.surface, styles.block, slim && styles.slim]}>
        <DragGrip card={card} />
        <Icon name="cafe" size={24} color={Colors.textPrimary} />
        <View style={workCardStyles.identity}>
          <Text style={workCardStyles.title}>{item.service_type}</Text>
          <Text style={workCardStyles.service}>{windowWithinDay(item) ?? t('jobCard.noTimeYet')}</Text>
        </View>
        {!slim && onCompleteDone ? (
          <IconButton
            icon="checkmark-circle"
            size={44}
            color={Colors.success}
            label={t('jobCard.markDone')}
            onPress={onCompleteDone}
          />
        ) : null}
      </View>
    </Lifted>
  );
}

const styles = StyleSheet.create({
  block: {
    marginBottom: CARD_GAP,
    flexDirection: 'row',
    alignItems: 'center',
    gap: Spacing.sm,
    paddingVertical: Spacing.sm,
    paddingRight: 12,
    borderLeftWidth: 5,
    borderLeftColor: Colors.textPrimary,
  },
  slim: { opacity: 0.85 },
});
