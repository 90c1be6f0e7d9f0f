import { useMemo } from 'react';
import { FlatList, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { Chip, ChipRow } from '@/app/ui/Chip';
import { EmptyState } from '@/app/ui/EmptyState';
import { Field } from '@/app/ui/Field';
import { renderFieldScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { LinkButton } from '@/app/ui/LinkButton';
import { SheetFooter } from '@/app/ui/SheetContent';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { capitalized } from '@/i18n/capitalized';
import { weekdayAndDate } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t, tPlural } from '@/i18n/messages';
import { NOTIFY_DAYS } from '../../loadNotify';
import type { DayGroup, NotifyClient, NotifyVisit } from '../../types';
import { groupByDay, matchesSearch, sortClients, sortVisits } from '../../visitRules';
import { ClientRow, VisitRow } from '../ui/RecipientRows';
import type { NotifyWizard } from '../useNotifyWizard';

type Item = DayGroup | NotifyVisit | NotifyClient;

const isDay = (item: Item): item is DayGroup => 'rows' in item;
const idOf = (item: NotifyVisit | NotifyClient): string => ('jobId' in item ? item.jobId : item.clientId);

export function WhoStep({ wizard }: { wizard: NotifyWizard }) {
  const { listed, clientsMode, order, search, ticked, setTicked, zone } = wizard;
  const { height } = useWindowDimensions();
  const hasDays = !clientsMode && order === 'chronological';
  const items = useMemo((): Item[] => {
    if (!listed) return [];
    const isFound = (one: NotifyVisit | NotifyClient) => matchesSearch(one, search);
    if (clientsMode) return sortClients(listed.clients.filter(isFound), order);
    const visits = sortVisits(listed.visits.filter(isFound), order);
    return hasDays ? groupByDay(visits).flatMap((day) => [day, ...day.rows]) : visits;
  }, [clientsMode, listed, order, search, hasDays]);
  const shownIds = useMemo(() => items.flatMap((item) => (isDay(item) ? [] : idOf(item))), [items]);

  function tick(ids: string[], isTicked: boolean): void {
    const next = new Set(ticked);
    for (const id of ids) {
      if (isTicked) next.add(id);
      else next.delete(id);
    }
    setTicked(next);
  }
  const toggle = useStableCallback((id: string) => tick([id], !ticked.has(id)));

  function drawItem(item: Item) {
    if (isDay(item)) return <DayHeader day={item} wizard={wizard} onTick={tick} />;
    const row = { isTicked: ticked.has(idOf(item)), onToggle: toggle };
    return 'jobId' in item ? (
      <VisitRow {...row} visit={item} hasDate={!hasDays} zone={zone} />
    ) : (
      <ClientRow {...row} client={item} />
    );
  }

  return (
    // As high as the window, so that the sheet doesn't shrink while a search shortens the list.
    <View style={[styles.step, { height }]}>
      <FlatList
        data={items}
        keyExtractor={(item) => (isDay(item) ? item.date : idOf(item))}
        renderItem={({ item }) => drawItem(item)}
        renderScrollComponent={renderFieldScrollView}
        ListHeaderComponent={<Finder wizard={wizard} shownIds={shownIds} onTick={tick} />}
        ListEmptyComponent={<EmptyState text={emptyText(clientsMode, !!search.trim())} />}
        bounces={false}
        keyboardShouldPersistTaps="handled"
        style={styles.list}
      />
      <SheetFooter>
        <Button
          label={ticked.size ? t('notify.nextCount', { count: ticked.size }) : t('notify.pickSomeone')}
          disabled={!ticked.size}
          onPress={wizard.goOn}
        />
      </SheetFooter>
    </View>
  );
}

function emptyText(clientsMode: boolean, isSearching: boolean): string {
  if (isSearching) return t('notify.noMatch');
  return clientsMode ? t('clients.emptyTitle') : t('notify.noVisits', { days: NOTIFY_DAYS });
}

interface TickProps {
  wizard: NotifyWizard;
  onTick: (ids: string[], isTicked: boolean) => void;
}

function Finder({ wizard, shownIds, onTick }: TickProps & { shownIds: string[] }) {
  const { order, search, ticked, change } = wizard;
  const areAllTicked = shownIds.length > 0 && shownIds.every((id) => ticked.has(id));
  return (
    <View style={styles.finder}>
      <ChipRow>
        <Chip
          label={t('notify.sortChronological')}
          selected={order === 'chronological'}
          onPress={() => change({ order: 'chronological' })}
        />
        <Chip label={t('notify.sortAz')} selected={order === 'az'} onPress={() => change({ order: 'az' })} />
      </ChipRow>
      <Field
        label={t('notify.search')}
        autoCapitalize="none"
        value={search}
        onChangeText={(text) => change({ search: text })}
      />
      <LinkButton
        label={areAllTicked ? t('notify.clearAll') : t('notify.selectAll', { count: shownIds.length })}
        onPress={() => onTick(shownIds, !areAllTicked)}
        style={styles.link}
      />
    </View>
  );
}

function DayHeader({ day: { date, rows }, wizard, onTick }: TickProps & { day: DayGroup }) {
  const texts = useTextStyles();
  const ids = rows.map(({ jobId }) => jobId);
  const areAllTicked = ids.every((id) => wizard.ticked.has(id));
  const title = `${dayName(date, wizard)} · ${tPlural('notify.visitCount', rows.length)}`;
  return (
    <View style={styles.day}>
      <Text role="heading" style={[texts.label, styles.dayName]}>
        {title}
      </Text>
      <LinkButton
        label={t(areAllTicked ? 'notify.clearDay' : 'notify.selectDay')}
        onPress={() => onTick(ids, !areAllTicked)}
      />
    </View>
  );
}

function dayName(date: string, { today, tomorrow }: NotifyWizard): string {
  if (date === today) return t('notify.today');
  return date === tomorrow ? t('notify.tomorrow') : capitalized(weekdayAndDate(date, getDateLocale()));
}

const styles = StyleSheet.create({
  step: { flexShrink: 1 },
  // On small phones, leaves room for the search above the keyboard: the footer goes behind it instead.
  list: { flex: 1, minHeight: 160 },
  finder: { gap: Spacing.sm },
  link: { alignSelf: 'flex-start' },
  day: { flexDirection: 'row', alignItems: 'center', gap: Spacing.sm, paddingTop: Spacing.sm },
  dayName: { flex: 1 },
});
