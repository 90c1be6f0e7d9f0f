import { StyleSheet, View } from 'react-native';
import type { RunCards } from '../cards/useRunCards';
import type { OptionsRequest } from './useOpenOptions';

/**
 * A job's sheets belong to its card, which the list may not have rendered. So a hidden card is kept for the job whose
 * options were last asked for. It stays mounted, as a new card would open the options again.
 */
export function OffscreenCard({ request, cards }: { request: OptionsRequest | null; cards: RunCards }) {
  if (!request) return null;
  return (
    <View key={request.job.id} aria-hidden style={styles.place}>
      {cards.renderRow(request.job, 0, request.token)}
    </View>
  );
}

const styles = StyleSheet.create({
  place: { position: 'absolute', top: 0, left: -10_000, width: 320, pointerEvents: 'none' },
});
