import { FlatList, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { EmptyState } from '@/app/ui/EmptyState';
import { FooterBar } from '@/app/ui/FooterBar';
import { renderFieldScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { LinkButton } from '@/app/ui/LinkButton';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { t, tPlural } from '@/i18n/messages';
import type { FrequencyChangeBook } from '../types';
import type { ChangeFrequencyFlowState } from '../useChangeFrequencyFlow';
import { SeriesCard } from './SeriesCard';
import { SeriesFilters } from './SeriesFilters';
import { useSheetStyles } from './styles';

export function WhichView({ flow, book }: { flow: ChangeFrequencyFlowState; book: FrequencyChangeBook }) {
  const styles = useSheetStyles();
  const toggleCard = useStableCallback(flow.toggleCard);
  const count = flow.selectedCandidates.length;
  return (
    <>
      <FlatList
        data={flow.visibleCards}
        keyExtractor={(series) => series.head_job_id}
        renderItem={({ item }) => (
          <SeriesCard
            book={book}
            series={item}
            isSelected={flow.selected.has(item.head_job_id)}
            onToggle={toggleCard}
          />
        )}
        renderScrollComponent={renderFieldScrollView}
        ListHeaderComponent={<SeriesFilters flow={flow} />}
        ListEmptyComponent={<EmptyState text={t('changeFrequency.noRepeating')} />}
        keyboardShouldPersistTaps="handled"
        style={styles.viewport}
        contentContainerStyle={styles.list}
      />
      <FooterBar error={flow.actionError}>
        <View style={[styles.row, styles.spread]}>
          <Text style={count ? styles.successLabel : styles.quiet}>
            {tPlural('changeFrequency.selected', count)}
          </Text>
          {count ? <LinkButton label={t('changeFrequency.clear')} onPress={flow.clearSelection} /> : null}
        </View>
        {flow.hiddenSelected ? (
          <Text style={styles.hint}>{tPlural('changeFrequency.hiddenSelected', flow.hiddenSelected)}</Text>
        ) : null}
        <Button
          label={t('changeFrequency.next')}
          disabled={!count}
          busy={flow.busy}
          onPress={flow.goFrequency}
        />
      </FooterBar>
    </>
  );
}
