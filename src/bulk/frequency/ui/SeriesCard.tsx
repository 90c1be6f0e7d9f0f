import { memo } from 'react';
import { Text } from 'react-native';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { dayLabel } from '../../move/dayLabel';
import { blockText, clientName, crewInitials, joinWithDots, everyLabel, nthBadge } from '../texts';
import type { FrequencyChangeBook, FrequencyChangeCandidate } from '../types';
import { ChoiceRow } from './parts';
import { useSheetStyles } from './styles';

interface Props {
  book: FrequencyChangeBook;
  series: FrequencyChangeCandidate;
  isSelected: boolean;
  onToggle: (series: FrequencyChangeCandidate) => void;
}

export const SeriesCard = memo(function SeriesCard({ book, series, isSelected, onToggle }: Props) {
  useLanguage();
  const styles = useSheetStyles();
  const { blocked, address } = series;
  const next = t('changeFrequency.nextVisit', { date: dayLabel(series.next_date) });
  const warning = blocked ? blockText(blocked) : series.nth_items && nthBadge(series);
  return (
    <ChoiceRow
      role="checkbox"
      title={clientName(series)}
      checked={isSelected && !blocked}
      disabled={!!blocked}
      onPress={() => onToggle(series)}
      style={styles.card}
    >
      {address ? <Text style={styles.hint}>{address}</Text> : null}
      <Text style={styles.hint}>{joinWithDots(series.service_type, everyLabel(series.frequency))}</Text>
      <Text style={styles.hint}>{joinWithDots(next, crewInitials(book, series))}</Text>
      {warning ? <Text style={styles.warningHint}>{warning}</Text> : null}
    </ChoiceRow>
  );
});
