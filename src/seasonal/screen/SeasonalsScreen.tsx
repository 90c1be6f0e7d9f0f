import { useNavigation } from '@react-navigation/native';
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useReloadOnReturn } from '@/app/useScreenLoad';
import { useNeedsYou } from '@/app/attention/needsYou';
import { AppHeader } from '@/app/header/AppHeader';
import type { ScreenProps } from '@/app/navigation/routes';
import { Button } from '@/app/ui/Button';
import { EmptyState } from '@/app/ui/EmptyState';
import { LoadFailed } from '@/app/ui/LoadFailed';
import { Loading } from '@/app/ui/Loading';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { QuickAddModal } from '@/booking/QuickAddModal';
import type { QuickAddProps } from '@/booking/types';
import { toastError } from '@/core/dialogs';
import { getCachedCountry, isOwnerOrOffice } from '@/core/identity';
import { logger, VIEW } from '@/core/logging/logger';
import { t } from '@/i18n/messages';
import { prepareFirstVisit } from './offerActions';
import type { SeasonalAgreement, SeasonalClient } from '../types';
import { SeasonalSheet } from './ui/SeasonalSheet';
import { SeasonsIntro } from './ui/SeasonsIntro';
import { SeasonsList } from './ui/SeasonsList';
import { type Seasonals, useSeasonals } from './useSeasonals';

interface Props {
  /** Inside the client list, which has the header and the search box. */
  embedded?: boolean;
  /** The agreements that the host has loaded. Without them the list loads its own. */
  sharedState?: Seasonals;
  searchQuery?: string;
}

/** All seasonal agreements, grouped by stage. */
export function SeasonalsScreen({ embedded = false, ...list }: Props) {
  const styles = useThemedStyles(makeStyles);
  useEffect(() => {
    if (embedded) return;
    logger.view(VIEW.seasonals);
    return () => logger.viewEnd(VIEW.seasonals);
  }, [embedded]);

  return (
    <View style={styles.screen}>
      {embedded ? null : <AppHeader showBack title={t('seasonals.title')} />}
      {isOwnerOrOffice() ? (
        <Agreements embedded={embedded} {...list} />
      ) : (
        <EmptyState text={t('phase5.seasonalUnavailable')} />
      )}
    </View>
  );
}

function Agreements({ embedded = false, sharedState, searchQuery = '' }: Props) {
  const styles = useThemedStyles(makeStyles);
  const { bottom } = useSafeAreaInsets();
  const navigation = useNavigation<ScreenProps<'Seasonals'>['navigation']>();
  const ownState = useSeasonals(undefined, !sharedState);
  const seasonals = sharedState ?? ownState;
  const { agreements, loading, refresh } = seasonals;
  const { refresh: recountAlerts } = useNeedsYou();
  useEffect(() => void refresh(), [refresh]); // the host's agreements may be old
  useReloadOnReturn(refresh);

  const [openKey, setOpenKey] = useState<string>();
  const [wizard, setWizard] = useState<Partial<QuickAddProps>>();
  const opened = agreements.find(({ key }) => key === openKey) ?? null;
  /** Closes only this sheet: an action that ends late must not close the next one. */
  const closeSheet = () => setOpenKey((key) => (key === openKey ? undefined : key));

  function reloadChanged(): void {
    void refresh();
    // Otherwise the count beside this list would be outdated for up to a minute.
    void recountAlerts();
  }

  function open({ key, stage }: SeasonalAgreement): void {
    setOpenKey(key);
    logger.logEvent('seasonal_sheet_open', { stage });
  }

  function startNew(): void {
    logger.logEvent('seasonal_new_start', { from: 'seasonals', existing: agreements.length });
    setWizard({ seasonalMode: true });
  }

  const bookFirstVisit = useOneAtATime(async (agreement: SeasonalAgreement) => {
    const prepared = await prepareFirstVisit(agreement);
    if (!prepared.ok) return toastError(t(prepared.messageKey));
    logger.logEvent('seasonal_book_first_visit_start', { from: opened ? 'sheet' : 'card' });
    closeSheet();
    setWizard({ initialQuote: prepared.value, initialClient: bookingClient(agreement.client) });
  });

  if (loading) return <Loading />;
  if (seasonals.loadFailed && !seasonals.loadedOnce) {
    return (
      <LoadFailed
        title={t('seasonals.firstLoadFailedTitle')}
        message={t('seasonals.firstLoadFailedBody')}
        onRetry={() => refresh({ pull: true })}
      />
    );
  }
  return (
    <>
      {agreements.length ? (
        <SeasonsList
          seasonals={seasonals}
          query={searchQuery}
          alwaysShowsTotals={embedded}
          onOpen={open}
          onBookFirstVisit={bookFirstVisit}
        />
      ) : (
        <SeasonsIntro />
      )}
      <View style={[styles.footer, { paddingBottom: bottom + Spacing.md }]}>
        <Button icon="add" label={t('seasonals.newSeasonal')} onPress={startNew} />
      </View>

      <SeasonalSheet
        visible={!!opened}
        agreement={opened}
        onClose={closeSheet}
        onChanged={reloadChanged}
        onBookFirstVisit={bookFirstVisit}
        onOpenClient={(clientId) => navigation.navigate('ClientDetails', { clientId })}
      />
      <QuickAddModal
        {...wizard}
        visible={!!wizard}
        country={getCachedCountry() ?? undefined}
        onClose={() => setWizard(undefined)}
        onSuccess={() => {
          setWizard(undefined);
          reloadChanged();
        }}
      />
    </>
  );
}

const bookingClient = (client: SeasonalClient | null) =>
  client ? { ...client, name: client.name || t('term.client') } : undefined;

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCanvas },
    footer: { padding: Spacing.md },
  });
