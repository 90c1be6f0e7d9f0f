import { useMemo, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { AppHeader } from '@/app/header/AppHeader';
import type { Routes, ScreenProps } from '@/app/navigation/routes';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useStableCallback } from '@/app/ui/useStableCallback';
import { isOwnerOrOffice } from '@/core/identity';
import { useOfficePermissions } from '@/core/permissions';
import { t } from '@/i18n/messages';
import { AddButton } from '@/app/ui/AddButton';
import { SeasonalsScreen } from '@/seasonal/screen/SeasonalsScreen';
import { useSeasonals } from '@/seasonal/screen/useSeasonals';
import { countClientsWithoutLocation } from '../details/clientPins';
import { filterClientsByQuery } from '../clientSearch';
import { ClientMapPanel } from '../map/ClientMapPanel';
import type { SavedClient } from '../types';
import { type ClientFilter, clientsUnder, filtersFor } from '../clientLists';
import { emptyKind, failureKeys } from './emptyStates';
import { handleRestore } from './restoreClient';
import { ClientList } from './ui/ClientList';
import { EmptyList } from './ui/EmptyList';
import { FilterStrip } from './ui/FilterStrip';
import { Overlays } from './ui/Overlays';
import { RetryRow } from '@/app/ui/RetryRow';
import { SearchBox } from './ui/SearchBox';
import { useClientOverlays } from './useClientOverlays';
import { useClients } from './useClients';

export function ClientsScreen({ navigation, route }: ScreenProps<'Clients'>) {
  const styles = useThemedStyles(makeStyles);
  const isManager = isOwnerOrOffice();
  const { seeFinances } = useOfficePermissions();
  const filters = filtersFor(isManager, seeFinances);
  const [filter, setFilter] = useFilter(filters, route.params);
  const [query, setQuery] = useState('');
  const { lists, unknown, isLoading, isOffline, reload } = useClients();
  const seasonals = useSeasonals(undefined, seeFinances);
  const overlays = useClientOverlays({ navigation, route });

  const { clients, archived, owing, autopay } = lists;
  const hasClients = clients.length > 0;
  const rows = useMemo(
    () => filterClientsByQuery(clientsUnder(filter, { clients, archived, owing, autopay }), query),
    [filter, clients, archived, owing, autopay, query],
  );
  const whyEmpty = emptyKind({ filter, query, unknown, isLoading, isOffline, hasClients });
  const failures = failureKeys(filter, unknown, seeFinances);
  const missingCount = useMemo(() => countClientsWithoutLocation(rows), [rows]);

  const openClient = useStableCallback((clientId: string) =>
    navigation.navigate('ClientDetails', { clientId }),
  );
  const edit = useStableCallback((clientToEdit: SavedClient) => overlays.setForm({ clientToEdit }));
  const restore = useStableCallback(async ({ id }: SavedClient) => (await handleRestore(id)) && reload());
  const openAddSheet = () => overlays.setIsAddSheetOpen(true);

  return (
    <View style={styles.screen}>
      <AppHeader
        title={t('clients.title')}
        {...(isManager && {
          rightIcon: 'mail-outline',
          rightLabel: t('bulkEmail.title'),
          onRightPress: () => navigation.navigate('BulkEmail'),
        })}
      />
      <FilterStrip
        filters={filters}
        selected={filter}
        onSelect={setFilter}
        onChangeFrequency={isManager ? () => overlays.setIsFrequencyOpen(true) : undefined}
      />
      <SearchBox onSearch={setQuery} />
      {filter === 'all' && hasClients ? (
        <ClientMapPanel
          clients={clients}
          searchQuery={query}
          missingCount={missingCount}
          onOpenClient={openClient}
        />
      ) : null}

      {filter === 'seasonal' ? (
        <SeasonalsScreen
          embedded
          // For members without the finance right `seasonals` is empty, so the list loads its own.
          sharedState={seeFinances ? seasonals : undefined}
          searchQuery={query}
        />
      ) : (
        <>
          {rows.length
            ? failures.map((key) => (
                <RetryRow key={key} message={t(key)} onRetry={reload} style={styles.retry} />
              ))
            : null}
          <ClientList
            // After a new filter or search, the list starts at its top.
            key={`${filter}:${query}`}
            rows={rows}
            lists={lists}
            agreements={seasonals.agreements}
            query={query}
            isArchive={filter === 'archived'}
            isRefreshing={isLoading && hasClients}
            onRefresh={reload}
            onOpen={openClient}
            onEdit={isManager ? edit : undefined}
            onRestore={isManager ? restore : undefined}
            whenEmpty={
              <EmptyList
                kind={whyEmpty}
                failure={failures.at(-1)}
                query={query}
                canAdd={isManager}
                onAdd={openAddSheet}
                onImport={() => overlays.startImport('clients_empty')}
                onRetry={reload}
              />
            }
          />
          {isManager ? <AddButton label={t('clients.addClient')} onPress={openAddSheet} /> : null}
        </>
      )}
      <Overlays overlays={overlays} isManager={isManager} onChanged={reload} />
    </View>
  );
}

/** If an alert or the menu leads here, the route's filter is chosen, or "all". */
function useFilter(offered: ClientFilter[], { filter, attentionEvent }: NonNullable<Routes['Clients']> = {}) {
  const [chosen, setChosen] = useState<ClientFilter>('all');
  const [followed, setFollowed] = useState<Routes['Clients']>();
  if (followed?.filter !== filter || followed?.attentionEvent !== attentionEvent) {
    setFollowed({ filter, attentionEvent });
    setChosen(filter ?? 'all');
  }
  return [offered.includes(chosen) ? chosen : 'all', setChosen] as const;
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCanvas },
    retry: { marginHorizontal: Spacing.md, marginBottom: Spacing.sm },
  });
