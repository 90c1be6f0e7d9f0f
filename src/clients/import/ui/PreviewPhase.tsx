import { type ComponentProps, memo } from 'react';
import { ActivityIndicator, FlatList, StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { Icon } from '@/app/ui/Icon';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t, tPlural } from '@/i18n/messages';
import { effectiveAction, isUpdateBlocked, tally } from '../decisions';
import { backToSources, canConfirm } from '../flow';
import { kindName } from '../groupTexts';
import { ImportGroupRow } from '../ImportGroupRow';
import type { ImportState, ImportStore } from '../store';
import { FooterBar } from '@/app/ui/FooterBar';

interface Props {
  store: ImportStore;
  state: ImportState;
}

const FILTERS = ['all', 'new', 'update', 'maybe'] as const;

const groupsOf = ({ groups }: ImportState, filter: ImportState['filter']) =>
  groups.filter(({ kind }) => filter === 'all' || kind === filter);

/** The groups that were read, for the user to decide on. */
export function PreviewPhase({ store, state, onConfirm }: Props & { onConfirm: () => void }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <>
      <View style={styles.top}>
        <Filters store={store} state={state} />
        <MatchNote state={state} />
      </View>
      <FlatList
        key={state.filter} // each list starts at its top
        data={groupsOf(state, state.filter)}
        keyExtractor={(group) => group.group_id}
        renderItem={({ item }) => (
          <Row
            store={store}
            group={item}
            action={effectiveAction(item, state)}
            choice={state.choices[item.group_id]}
            updateBlocked={isUpdateBlocked(item, state)}
            disabled={state.isMatching}
            expanded={item.group_id === state.expandedId}
          />
        )}
        style={styles.list}
        contentContainerStyle={styles.rows}
      />
      <FooterBar>
        <Button label={confirmLabel(state)} disabled={!canConfirm(state)} onPress={onConfirm} />
        <LinkButton
          label={`← ${t('common.back')}`}
          aria-label={t('common.back')}
          onPress={() => backToSources(store)}
          style={styles.back}
        />
      </FooterBar>
    </>
  );
}

function confirmLabel(state: ImportState): string {
  if (state.isMatching) return t('clients.importCheckingDuplicates');
  const { undecided, toWrite } = tally(state);
  return undecided
    ? tPlural('clients.importChooseCount', undecided)
    : tPlural('clients.importClientsCta', toWrite);
}

const Filters = ({ store, state }: Props) => (
  <ChipRow>
    {FILTERS.map((filter) => {
      const count = groupsOf(state, filter).length;
      return filter === 'all' || count ? (
        <Chip
          key={filter}
          fills
          label={filter === 'all' ? t('clients.filterAllCount', { count }) : `${kindName(filter)} ${count}`}
          selected={filter === state.filter}
          onPress={() => store.set({ filter })}
        />
      ) : null;
    })}
  </ChipRow>
);

function MatchNote({ state: { isMatching, isMatchLimited, addressesLeft } }: Pick<Props, 'state'>) {
  const styles = useThemedStyles(makeStyles);
  const { color } = styles.noteText;
  if (!isMatching && !isMatchLimited) return null;
  return (
    <View role="status" style={styles.note}>
      {isMatching ? (
        <ActivityIndicator aria-hidden color={color} />
      ) : (
        <Icon name="information-circle-outline" size={20} color={color} />
      )}
      <Text style={styles.noteText}>
        {isMatching && addressesLeft
          ? tPlural('clients.importFindingAddresses', addressesLeft)
          : t(isMatching ? 'clients.importCheckingDuplicates' : 'clients.importCheckLimited')}
      </Text>
    </View>
  );
}

type RowProps = Omit<ComponentProps<typeof ImportGroupRow>, 'onChange' | 'onToggleExpanded'>;

/** A tap renders only the rows that it changes, not hundreds. */
const Row = memo(function Row({ store, ...row }: RowProps & Pick<Props, 'store'>) {
  const id = row.group.group_id;
  return (
    <ImportGroupRow
      {...row}
      onChange={(choice) => store.set({ choices: { ...store.get().choices, [id]: choice } })}
      onToggleExpanded={() => store.set({ expandedId: row.expanded ? null : id })}
    />
  );
});

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    top: {
      gap: Spacing.sm,
      paddingHorizontal: Spacing.md,
      paddingVertical: 12,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
    },
    note: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm },
    noteText: { ...textStyles(colors).hint, flex: 1 },
    list: { flex: 1, backgroundColor: colors.bgCanvas },
    rows: { gap: 12, padding: Spacing.md },
    back: { justifyContent: 'center', marginVertical: -Spacing.sm },
  });
