/*
 * Lists places for one end of a trip and reports the chosen one through `onPick`. The trimmed
 * query filters home and the clients at once, while `usePredictions` adds addresses after a pause.
 * Home, clients and typed text are passed on immediately; an address must first be looked up, so a
 * counter of taps decides whether its result is still wanted.
 */
import { useRef, useState } from 'react';
import { Keyboard, StyleSheet, Text, View } from 'react-native';
import { EmptyState } from '@/app/ui/EmptyState';
import { KeyboardSafeScrollView } from '@/app/ui/KeyboardSafeScrollView';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { newSearchToken, placeLines, type PlacePrediction } from '@/clients/address/places';
import { fetchPlaceAddress } from '@/clients/address/placesData';
import { PlaceRow } from '@/clients/address/ui/PlaceRow';
import { QueryField } from '@/clients/address/ui/QueryField';
import { filterClientsByQuery } from '@/clients/clientSearch';
import { t } from '@/i18n/messages';
import type { MapPoint } from '@/scheduling/mapPoint';
import { compareNames } from '../../../supabase/functions/_shared/names';
import { shortAddress } from './tripLabels';
import { clientPlace, type PickerClient, type TripPlace } from './tripPlace';
import { usePredictions } from './usePredictions';

const MOST_CLIENTS = 25;
/**
 * A single letter gives neither the row with the typed text nor the message that nothing matches.
 */
const LEAST_TYPED = 2;

interface Props {
  clients: readonly PickerClient[];
  /** The owner's start address, listed as "Home" */
  home: TripPlace | null;
  /** Addresses near this point come first. */
  bias: MapPoint | null;
  /** Looking up an address can take a while: this may be called after the picker has closed. */
  onPick: (place: TripPlace) => void;
}

/** Lets the user pick home, a client, an address, or just what they typed. */
export function TripPlacePicker({ clients, home, bias, onPick }: Props) {
  const styles = useThemedStyles(makeStyles);
  const [query, setQuery] = useState('');
  // Made once when the picker mounts, then shared by its searches and the lookup of the chosen
  // address.
  const [token] = useState(newSearchToken);
  const [isResolving, setResolving] = useState(false);
  // A ref, because `pickAddress` must read the current count after its wait, not the one from the
  // render it started in.
  const taps = useRef(0);
  const { places, isSearching } = usePredictions(query, token, bias);

  const text = query.trim();
  // An empty query is contained in any text, so home is listed at the start. Without a home the
  // label reads "undefined" here, which does no harm: `shownHome` is then null either way.
  const isHomeFound = `${t('mileage.homeShort')} ${home?.label}`.toLowerCase().includes(text.toLowerCase());
  const shownHome = isHomeFound ? home : null;
  // Clients are sorted by name only while nothing is typed. Otherwise the order of the search
  // result stands. The cut comes last, so that it drops the end of the ordered list.
  const shownClients = (text ? filterClientsByQuery(clients, text) : byName(clients)).slice(0, MOST_CLIENTS);
  const isTyped = text.length >= LEAST_TYPED;
  // A running search doesn't count as empty, or the message would flash up before the addresses
  // arrive.
  const isEmpty = !shownHome && !shownClients.length && !places.length && !isSearching;

  function pick(place: TripPlace): void {
    // Makes an address lookup that is still running out of date, so that it can't replace this
    // pick later.
    taps.current += 1;
    Keyboard.dismiss();
    onPick(place);
  }

  async function pickAddress(prediction: PlacePrediction): Promise<void> {
    // If an address is tapped (1) and then a client (2), the address comes back with 1 against a
    // count of 2 and is dropped. The last tap wins, however slow the lookups are.
    const tap = ++taps.current;
    Keyboard.dismiss();
    setResolving(true);
    const place = await addressPlace(prediction, token);
    if (tap !== taps.current) return;
    setResolving(false);
    onPick(place);
  }

  return (
    <View style={styles.picker}>
      <QueryField
        takesFocus
        label={t('mileage.placeSearchLabel')}
        placeholder={t('mileage.placePlaceholder')}
        value={query}
        isBusy={isSearching || isResolving}
        onChange={setQuery}
      />
      <KeyboardSafeScrollView>
        {shownHome ? (
          <PlaceRow
            icon="home-outline"
            title={t('mileage.homeShort')}
            detail={shortAddress(shownHome.label)}
            onPress={() => pick(shownHome)}
          />
        ) : null}
        {shownClients.map((client) => (
          <PlaceRow
            key={client.id}
            icon="person-outline"
            title={client.name}
            detail={shortAddress(client.address_text ?? '')}
            onPress={() => pick(clientPlace(client))}
          />
        ))}
        {places.length ? (
          <Text role="heading" style={styles.title}>
            {t('mileage.placeAddresses')}
          </Text>
        ) : null}
        {places.map((place) => (
          <PlaceRow key={place.place_id} {...placeLines(place)} onPress={() => void pickAddress(place)} />
        ))}
        {isTyped ? (
          <PlaceRow
            icon="create-outline"
            title={t('mileage.placeUseTyped', { text })}
            detail={t('mileage.placeNoPinHint')}
            onPress={() => pick({ label: text, point: null })}
          />
        ) : null}
        {isTyped && isEmpty ? <EmptyState text={t('quickAdd.noMatches')} /> : null}
      </KeyboardSafeScrollView>
    </View>
  );
}

function byName(clients: readonly PickerClient[]): PickerClient[] {
  // Sorts a copy, as `sort` would reorder the caller's array.
  return [...clients].sort((a, b) => compareNames(a.name, b.name));
}

/** `point` is null if the address can't be located. The user then types the distance. */
async function addressPlace(prediction: PlacePrediction, token: string): Promise<TripPlace> {
  // Failures end here, so `pickAddress` still gets a place to pass on and can switch its busy
  // state off again.
  try {
    const { address, lat, lng } = await fetchPlaceAddress(prediction, token);
    return { label: address, point: { lat, lng } };
  } catch {
    return { label: prediction.description, point: null };
  }
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    picker: { flex: 1, paddingTop: Spacing.md },
    title: { ...textStyles(colors).label, paddingHorizontal: Spacing.md, paddingTop: Spacing.md },
  });
