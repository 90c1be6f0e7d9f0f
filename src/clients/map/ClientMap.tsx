/*
 * Shows the clients on a map, with one pin for those who share a location, and a card for the
 * selected pin. Clients become pins, pins become groups, and the query gives the matching pins,
 * which decide the dimming, the camera and the card's list. The map's readiness gates the pins and
 * is passed to the camera. Selection is held as a group's key, not as the group, so it outlasts a
 * rebuild of the groups.
 */
import { useEffect, useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { IconButton } from '@/app/ui/IconButton';
import { Radius, Shadows, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { useLanguage } from '@/i18n/language';
import { t, tPlural } from '@/i18n/messages';
import { watchKeyboard } from '@/platform/keyboard';
import { MapPins, MapView } from '@/platform/map';
import { isPositionAllowed } from '@/platform/position';
import { MAP_STYLE } from '@/run/map/mapStyle';
import { useMapReady } from '@/run/map/useMapReady';
import {
  buildClientPins,
  groupPinsByLocation,
  isGroupDimmed,
  matchingPinIds,
  type PinGroup,
} from '../details/clientPins';
import { normaliseClientQuery } from '../clientSearch';
import type { SavedClient } from '../types';
import { ClientSpotMarker, markerLabel, markerLook } from './ClientSpotMarker';
import { SpotCard } from './SpotCard';
import { useClientsCamera } from './useClientsCamera';
import { useSpotSelection } from './useSpotSelection';

/**
 * `clients` should keep its identity while nothing changes, as pins, groups and matches are all
 * computed from it again when it does.
 */
export interface ClientMapProps {
  clients: readonly SavedClient[];
  searchQuery: string;
  /** How many of the listed clients have no position. */
  missingCount: number;
  /** There are more clients than the given ones. */
  capped?: boolean;
  onOpenClient: (clientId: string) => void;
}

const HEIGHTS = { map: 220, cardList: 132 };
/**
 * Half the map and a third of the card's list, to leave room for the keyboard during a search.
 */
const HEIGHTS_OVER_KEYBOARD = { map: 110, cardList: 44 };

/** A map with a pin for each main address. During a search it shows the matches, and dims the other pins. */
export function ClientMap({ clients, searchQuery, missingCount, capped, onOpenClient }: ClientMapProps) {
  useLanguage();
  const styles = useThemedStyles(makeStyles);
  const heights = useIsKeyboardUp() ? HEIGHTS_OVER_KEYBOARD : HEIGHTS;
  // False until the check has answered, so the map first appears without the user's own position.
  const { data: showsOwnPosition = false } = useLoad(isPositionAllowed, []);

  // Matching and selection both use the normalised form, so a change in the typing that normalises
  // to the same text affects neither.
  const query = normaliseClientQuery(searchQuery);
  const pins = useMemo(() => buildClientPins(clients), [clients]);
  const groups = useMemo(() => groupPinsByLocation(pins), [pins]);
  // Can be empty in two ways: no set at all when there is nothing to match, or a set of size 0
  // when nobody was found. Only the second shows the "no matches" notice.
  const matches = useMemo(() => matchingPinIds(pins, query, clients), [pins, query, clients]);

  // Pins are mounted only once `isReady` is true.
  const { isReady, cameLate, onReady } = useMapReady({ surface: 'clients' });
  const { cameraRef, initialRegion, recentre } = useClientsCamera(pins, matches, { isReady, cameLate });
  const { selectedKey, select, onMapPress } = useSpotSelection(query);
  // Undefined if nothing is selected or if no group has that key any more; the card then goes
  // away.
  const selected = groups.find(({ key }) => key === selectedKey);
  // Comparing by identity works because `selected` is taken from the same `groups` array. The map
  // asks for the z-index separately, so both it and the marker get their look from here.
  const lookOf = (group: PinGroup) => markerLook(group === selected, isGroupDimmed(group, matches));

  // Parts that don't apply are undefined, 0 or false, and the filter drops them. With one match
  // and one client without a position, the line reads "1 match on the map · 1 client has no map
  // location". With no parts left, the note isn't rendered.
  const footNote = [
    matches?.size && tPlural('clients.mapMatchCount', matches.size),
    missingCount > 0 && tPlural('clients.mapNoLocation', missingCount),
    capped && t('clients.mapCapped', { count: clients.length }),
  ].filter(Boolean);

  return (
    <>
      <View style={{ height: heights.map }}>
        <MapView
          ref={cameraRef}
          initialRegion={initialRegion}
          mapStyle={MAP_STYLE}
          showsOwnPosition={showsOwnPosition}
          onReady={onReady}
          onPress={onMapPress}
        >
          {isReady && (
            <MapPins
              // If the map was ready late, it may lack its first pins. The new key has them all drawn again.
              key={String(cameLate)}
              spots={groups}
              zIndexOf={(group) => lookOf(group).zIndex}
              renderPin={(group) => (
                <ClientSpotMarker
                  key={group.key}
                  group={group}
                  {...lookOf(group)}
                  selected={group === selected}
                  label={markerLabel(group)}
                  onSelect={select}
                />
              )}
            />
          )}
        </MapView>
        {matches?.size === 0 && pins.length > 0 && (
          <Text style={styles.noMatches}>{t('clients.mapNoMatches')}</Text>
        )}
        <IconButton
          icon="scan-outline"
          label={t('clients.mapRecenter')}
          onPress={recentre}
          style={styles.recentre}
        />
        {selected && (
          <SpotCard
            group={selected}
            matches={matches}
            listHeight={heights.cardList}
            onOpenClient={onOpenClient}
          />
        )}
      </View>
      {footNote.length > 0 && <Text style={styles.footNote}>{footNote.join(' · ')}</Text>}
    </>
  );
}

function useIsKeyboardUp(): boolean {
  const [isUp, setIsUp] = useState(false);
  // "moved" says nothing about whether the keyboard is up, so it leaves the state alone. Of the
  // other phases, only "shown" counts as up. What `watchKeyboard` returns becomes the effect's
  // cleanup.
  useEffect(() => watchKeyboard(({ phase }) => phase !== 'moved' && setIsUp(phase === 'shown')), []);
  return isUp;
}

/**
 * `noMatches` lies over the map but takes no touches, so the map can still be dragged from there.
 */
const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    noMatches: {
      position: 'absolute',
      top: Spacing.sm,
      left: Spacing.sm,
      maxWidth: '78%',
      paddingHorizontal: 12,
      paddingVertical: 6,
      overflow: 'hidden',
      borderRadius: Radius.lg,
      fontSize: 14,
      color: colors.bgCard,
      backgroundColor: colors.textPrimary,
      pointerEvents: 'none',
    },
    recentre: {
      position: 'absolute',
      top: Spacing.sm,
      right: Spacing.sm,
      borderRadius: 24,
      backgroundColor: colors.bgCard,
      ...Shadows.raised,
    },
    footNote: {
      paddingHorizontal: 14,
      paddingVertical: Spacing.sm,
      fontSize: 13,
      color: colors.textSecondary,
    },
  });
