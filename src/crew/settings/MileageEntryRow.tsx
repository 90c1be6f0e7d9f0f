import { View } from 'react-native';
import { openScreen } from '@/app/navigation/ref';
import { MILEAGE_ENABLED } from '@/app/menu/switches';
import { useLoad } from '@/app/ui/useLoad';
import { isOperator } from '@/core/identity';
import { t } from '@/i18n/messages';
import { SettingRow } from '@/app/ui/SettingRow';
import { isMileageCountry, resolveMileageCountry } from '@/utils/mileage/country';
import { crewHasTrips } from '@/utils/mileage/tripData';

/** Links to the trips that the crew member has driven, if there are any. */
export function MileageEntryRow() {
  const isOffered = MILEAGE_ENABLED && isOperator();
  const { data: hasTrips } = useLoad(
    // A crew member's phone may not know the country of the business yet.
    async () => isOffered && isMileageCountry(await resolveMileageCountry()) && (await crewHasTrips()),
    [isOffered],
  );
  return hasTrips ? (
    <View style={edgeToEdge}>
      <SettingRow icon="car-outline" title={t('mileage.crewEntry')} onPress={() => openScreen('Mileage')} />
    </View>
  ) : null;
}

/** Undoes the padding of the group, which is made for switches. */
const edgeToEdge = { marginHorizontal: -14 };
