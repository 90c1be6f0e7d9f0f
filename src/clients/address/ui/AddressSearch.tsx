import { useContext, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { screenColumn } from '@/app/ui/column';
import { InlineError } from '@/app/ui/InlineError';
import { KeyboardSafeView } from '@/app/ui/KeyboardSafeView';
import { ModalHeader } from '@/app/ui/ModalHeader';
import { Spacing, useThemedStyles, type ThemePalette } from '@/app/ui/theme';
import { getClientRegion } from '@/core/backend/state';
import { getCachedCountry } from '@/core/identity';
import { t } from '@/i18n/messages';
import {
  newSearchToken,
  placeLines,
  resolvePlacesCountry,
  type BiasPoint,
  type ChosenAddress,
} from '../places';
import { useBiasPoint } from '../useBiasPoint';
import { usePlaceChoice } from '../usePlaceChoice';
import { usePlaceSearch } from '../usePlaceSearch';
import { NoPlaces } from './NoPlaces';
import { PlaceRow } from './PlaceRow';
import { QueryField } from './QueryField';

export interface AddressSearchProps {
  /** Also called after a choice. */
  onClose: () => void;
  onSelect: (chosen: ChosenAddress) => void;
  /** Without it, places near the phone come first. */
  biasLocation?: BiasPoint | null;
  country?: string | null;
  /** If nothing is found, the user can keep the typed text. */
  allowManualFallback?: boolean;
}

interface Props extends AddressSearchProps {
  /** False until the search has slid in. Before that, the modal under it would take the focus from the search field. */
  isInFront: boolean;
  detailsFailed: boolean;
  onDetailsFailed: (hasFailed: boolean) => void;
}

/** Mounted anew each time the search opens. */
export function AddressSearch(props: Props) {
  const { onClose, onSelect, biasLocation, country, allowManualFallback } = props;
  const styles = useThemedStyles(makeStyles);
  const insets = useContext(SafeAreaInsetsContext);
  const [token] = useState(newSearchToken);
  const search = usePlaceSearch({
    token,
    country: resolvePlacesCountry(country, getCachedCountry(), getClientRegion()),
    bias: useBiasPoint(biasLocation),
  });

  function finish(chosen: ChosenAddress) {
    onSelect(chosen);
    onClose();
  }
  const { handleSelect, isResolving } = usePlaceChoice(token, finish, props.onDetailsFailed);
  const handleUseTyped = () => finish({ address: search.query.trim(), lat: null, lng: null });

  return (
    <KeyboardSafeView style={[styles.screen, { paddingTop: insets?.top, paddingBottom: insets?.bottom }]}>
      <ModalHeader title={t('addressSearch.title')} onBack={onClose} />
      <QueryField
        label={t('addressSearch.placeholder')}
        takesFocus={props.isInFront}
        value={search.query}
        isBusy={search.isSearching || isResolving}
        onChange={search.type}
      />
      <InlineError variant="banner" message={props.detailsFailed ? t('addressSearch.detailsFailed') : null} />
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.list}>
        {search.places.map((place) => (
          <PlaceRow key={place.place_id} {...placeLines(place)} onPress={() => handleSelect(place)} />
        ))}
        {search.foundNothing ? (
          <NoPlaces
            failure={search.failure}
            onRetry={search.retry}
            onUseTyped={allowManualFallback ? handleUseTyped : undefined}
          />
        ) : null}
        <View style={styles.footer}>
          <Text style={styles.note}>{t('addressSearch.poweredByGoogle')}</Text>
          {search.isNearbyFirst && search.places.length ? (
            <Text style={styles.note}>{t('addressSearch.nearbyFirstHint')}</Text>
          ) : null}
        </View>
      </ScrollView>
    </KeyboardSafeView>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { ...screenColumn, backgroundColor: colors.bgCard },
    list: { flexGrow: 1 },
    // At the bottom, but below the places where these fill the room above a small phone's keyboard.
    footer: { gap: 2, marginTop: 'auto', paddingHorizontal: Spacing.md, paddingVertical: 12 },
    note: { fontSize: 13, lineHeight: 18, textAlign: 'center', color: colors.textSecondary },
  });
