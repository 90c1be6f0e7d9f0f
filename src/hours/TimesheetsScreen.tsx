import { useState } from 'react';
import { FlatList, StyleSheet, Text, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { AppHeader } from '@/app/header/AppHeader';
import type { Routes, ScreenProps } from '@/app/navigation/routes';
import { screenColumn } from '@/app/ui/column';
import { Button } from '@/app/ui/Button';
import { InlineError } from '@/app/ui/InlineError';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { RetryRow } from '@/app/ui/RetryRow';
import { Tabs } from '@/app/ui/Tabs';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing, useTheme } from '@/app/ui/theme';
import { useBusy, useOneAtATime } from '@/app/ui/useOneAtATime';
import { getBusinessToday, resolveBusinessTz } from '@/core/businessDay';
import { isOwner as isOwnerNow } from '@/core/identity';
import { useOfficePermissions } from '@/core/permissions';
import { t } from '@/i18n/messages';
import { PullToReload } from '@/platform/pullToReload';
import { EntrySheet } from './editor/EntrySheet';
import { type EntryForm, formForDay, formForMissingDays } from './editor/entryForm';
import { exportTimesheet } from './exportTimesheet';
import { weekOf } from './range';
import { HoursRequestsPanel } from './requests/HoursRequestsPanel';
import { CrewTotal } from './ui/CrewTotal';
import { MemberSection } from './ui/MemberSection';
import { RangeBar } from './ui/RangeBar';
import { type Timesheet, useTimesheet } from './useTimesheet';

const TABS = [
  ['hours', 'crewHours.hoursTab'],
  ['requests', 'crewHours.requests'],
] as const;

/** Members stand side by side where there is room, as in a browser's window. */
const NARROWEST_COLUMN = 600;

/** The members' hours and pay of a week or fortnight. The owner also decides the crew's requests to correct them. */
export function TimesheetsScreen({ navigation, route }: ScreenProps<'Timesheets'>) {
  const { bgCanvas } = useTheme();
  const { bottom } = useSafeAreaInsets();
  const columns = Math.max(1, Math.floor(useWindowDimensions().width / NARROWEST_COLUMN));
  const isOwner = isOwnerNow();
  const viewer = { isOwner, seesPay: useOfficePermissions().seePay, zone: resolveBusinessTz() };
  const [tab, setTab] = useTab(isOwner, route.params);
  const [range, setRange] = useState(() => weekOf(getBusinessToday()));
  const timesheet = useTimesheet(range, viewer);
  const { sections, loadedKey, isOfOtherRange, isLoading, canExport, reload } = timesheet;
  const isKnown = loadedKey !== null && !isOfOtherRange;
  const [isPulled, whilePulled] = useBusy();
  const [entry, setEntry] = useState<{ form: EntryForm; opening: number }>();
  const open = (form: EntryForm) => setEntry((before) => ({ form, opening: (before?.opening ?? 0) + 1 }));
  const share = useOneAtATime(async () => canExport && exportTimesheet(range, sections, viewer));

  return (
    <View style={[styles.screen, { backgroundColor: bgCanvas }]}>
      <AppHeader
        title={t('timesheets.title')}
        {...(tab === 'hours' && {
          rightIcon: 'share-outline',
          rightLabel: t('timesheets.exportCsv'),
          onRightPress: () => void share(),
        })}
      />
      {isOwner ? <Tabs tabs={TABS} selected={tab} onSelect={setTab} /> : null}
      {/* Hidden, not unmounted, so that the hours keep their state. */}
      <View style={tab === 'hours' ? styles.screen : styles.hidden}>
        <RangeBar range={range} onChange={setRange} />
        {sections.length || isKnown ? <Notices timesheet={timesheet} /> : null}
        <FlatList
          key={columns}
          numColumns={columns}
          columnWrapperStyle={columns > 1 && styles.row}
          data={sections}
          keyExtractor={({ userId }) => userId}
          renderItem={({ item }) => (
            <View style={columns > 1 && { flex: 1 / columns }}>
              <MemberSection
                section={item}
                viewer={viewer}
                onOpenDay={(day) => open(formForDay(item, day, viewer.zone, getBusinessToday()))}
                onAddShift={() => open(formForMissingDays(item))}
                onSetRate={() => navigation.navigate('TeamManagement')}
              />
            </View>
          )}
          ListFooterComponent={
            sections.length ? (
              <View style={styles.footer}>
                <CrewTotal sections={sections} viewer={viewer} />
                <Button
                  label={t('timesheets.exportCsv')}
                  disabled={!canExport}
                  onPress={() => void share()}
                />
              </View>
            ) : undefined
          }
          ListEmptyComponent={
            isKnown ? (
              <NoHours />
            ) : timesheet.hasFailed ? (
              <LoadFailed message={t('timesheets.couldNotRefresh')} onRetry={() => void reload()} />
            ) : (
              <Loading />
            )
          }
          refreshControl={
            <PullToReload
              refreshing={isPulled || (isLoading && isOfOtherRange)}
              onRefresh={() => whilePulled(reload)}
            />
          }
          contentContainerStyle={[styles.list, { paddingBottom: bottom + Spacing.lg }]}
        />
      </View>
      {isOwner ? (
        <View style={tab === 'requests' ? [styles.screen, screenColumn] : styles.hidden}>
          <HoursRequestsPanel active={tab === 'requests'} onResolved={reload} />
        </View>
      ) : null}
      {entry ? (
        <EntrySheet
          key={entry.opening}
          opened={entry.form}
          zone={viewer.zone}
          isHidden={tab !== 'hours'}
          reload={reload}
        />
      ) : null}
    </View>
  );
}

/** Each tap on an alert opens the tab "requests", which only the owner has. */
function useTab(isOwner: boolean, { tab, attentionEvent }: NonNullable<Routes['Timesheets']> = {}) {
  const asked = isOwner && tab === 'requests' ? 'requests' : 'hours';
  const [selected, select] = useState<'hours' | 'requests'>(asked);
  const [followed, setFollowed] = useState({ isOwner, tab, attentionEvent });
  if (followed.isOwner !== isOwner || followed.tab !== tab || followed.attentionEvent !== attentionEvent) {
    setFollowed({ isOwner, tab, attentionEvent });
    if (!isOwner || asked === 'requests') select(asked);
  }
  return [selected, select] as const;
}

function Notices({ timesheet: { hasFailed, isOfOtherRange, reload } }: { timesheet: Timesheet }) {
  return (
    <View style={styles.notices}>
      {hasFailed ? (
        <RetryRow message={t('timesheets.couldNotRefresh')} onRetry={() => void reload()} />
      ) : null}
      {isOfOtherRange ? <InlineError variant="banner" message={t('timesheets.showingPriorRange')} /> : null}
    </View>
  );
}

function NoHours() {
  const texts = useTextStyles();
  return (
    <View style={styles.empty}>
      <Text style={texts.title}>{t('timesheets.noHoursInRange')}</Text>
      <Text style={[texts.quiet, styles.centred]}>{t('timesheets.noHoursInRangeSub')}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  hidden: { display: 'none' },
  notices: { gap: Spacing.xs, paddingHorizontal: Spacing.md },
  list: { flexGrow: 1, gap: Spacing.md, padding: Spacing.md },
  row: { alignItems: 'flex-start', gap: Spacing.md },
  footer: { ...screenColumn, gap: Spacing.md },
  empty: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: Spacing.sm,
    padding: Spacing.xl,
  },
  centred: { textAlign: 'center' },
});
