import type { ReactNode } from 'react';
import { Pressable, StyleSheet, View } from 'react-native';
import { Icon } from '@/app/ui/Icon';
import { Colors } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import type { Card } from './card';

const HOLD_MS = 180;

/** Invisible without `enableDrag`. It keeps its space, so that the card doesn't jump later. */
export const DragGrip = ({ card: { drag, enableDrag, isOffline } }: { card: Card }) => (
  <Pressable
    role="button"
    aria-label={t('crew.reorder')}
    aria-hidden={!enableDrag}
    disabled={!enableDrag || isOffline}
    hitSlop={8}
    delayLongPress={HOLD_MS}
    onLongPress={() => drag?.()}
    style={[styles.grip, !enableDrag && styles.unseen]}
  >
    <Icon name="reorder-three" size={24} color={Colors.textSecondary} />
  </Pressable>
);

/** Enlarges a card while it is dragged. */
export const Lifted = ({ card, children }: { card: Card; children: ReactNode }) => (
  <View style={card.enableDrag && card.dragging && styles.lifted}>{children}</View>
);

const styles = StyleSheet.create({
  grip: { width: 32, height: 48, alignItems: 'center', justifyContent: 'center' },
  unseen: { opacity: 0 },
  lifted: { transform: [{ scale: 1.03 }] },
});
