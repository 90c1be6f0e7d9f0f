/*
 * Draws the clients as a virtualised list and works out, for each row, the marks and amounts that
 * go with the client. These facts are looked up by client id in `lists` and `agreements`, so
 * `rows` can be any selection of clients in any order. The parent owns the data and the loading;
 * the list only passes on pulls and presses.
 */
import { type ReactElement, useMemo } from 'react';
import { ActivityIndicator, FlatList, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { ADD_BUTTON_ROOM } from '@/app/ui/AddButton';
import { DISMISS_MODE } from '@/app/ui/KeyboardSafeScrollView';
import { Shadows, Spacing, type ThemePalette, useTheme, useThemedStyles } from '@/app/ui/theme';
import { useOfficePermissions } from '@/core/permissions';
import { t } from '@/i18n/messages';
import { PullToReload } from '@/platform/pullToReload';
import type { SeasonalAgreement } from '@/seasonal/types';
import type { SavedClient } from '../../types';
import type { ClientLists } from '../../clientLists';
import { ClientRow, type RowActions } from './ClientRow';

/**
 * `query`, `isArchive` and the row actions aren't used here: they reach each `ClientRow` through
 * the rest object `row`.
 */
interface Props extends RowActions {
  rows: readonly SavedClient[];
  lists: ClientLists;
  agreements: readonly SeasonalAgreement[];
  query: string;
  isArchive: boolean;
  /**
   * Shows the spinner only while there are rows. With none, `whenEmpty` has to tell that a load is
   * running.
   */
  isRefreshing: boolean;
  onRefresh: () => void;
  whenEmpty: ReactElement;
}

/** Renders only the rows near the view. Inside a scroll view, it would render all. */
export function ClientList({ rows, lists, agreements, isRefreshing, onRefresh, whenEmpty, ...row }: Props) {
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const { bottom } = useSafeAreaInsets();
  // Without this permission, the AutoPay, seasonal and limit marks are off and `owed` is 0, which
  // the row doesn't show. The address count stays.
  const { seeFinances } = useOfficePermissions();
  // One agreement that hasn't ended is enough: a client with one ended and one running is in the
  // set. The memo saves building it again at each render.
  const seasonalIds = useMemo(
    () => new Set(agreements.filter(({ stage }) => stage !== 'ended').map(({ clientId }) => clientId)),
    [agreements],
  );

  return (
    <View style={styles.area}>
      <FlatList
        testID="client-list"
        data={rows}
        keyExtractor={({ id }) => id}
        renderItem={({ item }) => (
          <ClientRow
            {...row}
            client={item}
            hasAutopay={seeFinances && lists.autopay.has(item.id)}
            isSeasonal={seeFinances && seasonalIds.has(item.id)}
            isAboveLimit={seeFinances && lists.aboveLimit.has(item.id)}
            owed={seeFinances ? (lists.owing.get(item.id) ?? 0) : 0}
            addressCount={lists.addressCounts.get(item.id) ?? 1}
          />
        )}
        ListEmptyComponent={whenEmpty}
        refreshControl={<PullToReload refreshing={false} onRefresh={onRefresh} />}
        initialNumToRender={15}
        maxToRenderPerBatch={10}
        windowSize={5}
        removeClippedSubviews
        keyboardShouldPersistTaps="handled"
        keyboardDismissMode={DISMISS_MODE}
        contentContainerStyle={[styles.rows, { paddingBottom: bottom + ADD_BUTTON_ROOM }]}
      />
      {isRefreshing && rows.length ? (
        // Over the rows, so that none moves under the thumb when a load ends.
        <View style={styles.spinner}>
          <ActivityIndicator aria-label={t('common.loading')} color={colors.textSecondary} />
        </View>
      ) : null}
    </View>
  );
}

/**
 * `rows` grows to the full height even when the list is empty, so that `whenEmpty` has room to
 * centre itself. The spinner lets touches through to the rows.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    area: { flex: 1 },
    rows: { flexGrow: 1, paddingHorizontal: Spacing.md },
    spinner: {
      position: 'absolute',
      top: -Spacing.sm,
      alignSelf: 'center',
      padding: 5,
      borderRadius: 15,
      backgroundColor: colors.bgCard,
      pointerEvents: 'none',
      ...Shadows.raised,
    },
  });
