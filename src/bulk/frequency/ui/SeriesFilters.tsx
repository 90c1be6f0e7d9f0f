import { Pressable, ScrollView, Text, View } from 'react-native';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { SearchField } from '@/app/ui/SearchField';
import { useTheme } from '@/app/ui/theme';
import { t, tPlural } from '@/i18n/messages';
import { dayLabel } from '../../move/dayLabel';
import { LAST_CHANGE_CHIP } from '../flow/selection';
import { everyLabel } from '../texts';
import type { ChangeFrequencyFlowState } from '../useChangeFrequencyFlow';
import { useSheetStyles } from './styles';

const chipLabel = (key: string, count: number) =>
  key === LAST_CHANGE_CHIP
    ? t('changeFrequency.lastChangeChip', { count })
    : t('changeFrequency.chip', { label: everyLabel(key), count });

/** Stands above the cards, and scrolls with them. */
export function SeriesFilters({ flow }: { flow: ChangeFrequencyFlowState }) {
  const styles = useSheetStyles();
  const { draftRestored, nthLeftOut, people } = flow;
  return (
    <View style={styles.listHeader}>
      <Text style={styles.hint}>{t('changeFrequency.whichHint')}</Text>
      <LastChangeRow flow={flow} />
      {draftRestored ? (
        <View style={styles.spread}>
          <Text style={styles.body}>{tPlural('changeFrequency.draftRestored', draftRestored)}</Text>
          <LinkButton label={t('changeFrequency.startOver')} onPress={flow.startOver} />
        </View>
      ) : null}
      <ChipRow>
        {flow.chipList.map(({ key, count }) => (
          <Chip
            key={key}
            label={chipLabel(key, count)}
            selected={flow.chips.has(key)}
            onPress={() => flow.toggleChip(key)}
          />
        ))}
      </ChipRow>
      <View style={styles.search}>
        <SearchField
          label={t('changeFrequency.searchPlaceholder')}
          clearLabel={t('invoices.clearSearch')}
          value={flow.search}
          onChange={flow.setSearch}
        />
      </View>
      {nthLeftOut.length ? (
        <View style={styles.spread}>
          <Text style={styles.warning}>{tPlural('changeFrequency.nthLeftOut', nthLeftOut.length)}</Text>
          <LinkButton label={t('changeFrequency.nthAdd')} onPress={flow.addNthLeftOut} />
        </View>
      ) : null}
      {people.length > 1 ? (
        <ScrollView
          horizontal
          showsHorizontalScrollIndicator={false}
          keyboardShouldPersistTaps="handled"
          contentContainerStyle={styles.group}
        >
          {[null, ...people].map((person) => (
            <Chip
              key={person ?? 'everyone'}
              label={person ? flow.nameOf(person) : t('changeFrequency.everyone')}
              selected={person === flow.crew}
              onPress={() => flow.setCrew(person)}
            />
          ))}
        </ScrollView>
      ) : null}
    </View>
  );
}

function LastChangeRow({ flow }: { flow: ChangeFrequencyFlowState }) {
  const { primary, textSecondary } = useTheme();
  const styles = useSheetStyles();
  const { lastChange } = flow;
  if (!lastChange) return null;
  const summary = tPlural('changeFrequency.lastChangeRow', lastChange.changed, {
    frequency: everyLabel(lastChange.target_frequency).toLowerCase(),
    date: dayLabel(lastChange.created_at.slice(0, 10)),
  });
  return (
    <Pressable
      role="button"
      disabled={flow.busy}
      onPress={flow.openLastChange}
      style={[styles.row, styles.note, flow.busy && styles.dimmed]}
    >
      <Icon name="time-outline" size={20} color={textSecondary} />
      <View style={styles.fill}>
        <Text style={styles.hint}>{summary}</Text>
        <Text style={[styles.label, { color: primary }]}>{t('changeFrequency.lastChangeOpen')}</Text>
      </View>
    </Pressable>
  );
}
