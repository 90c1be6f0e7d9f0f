import type { IconName } from '@/app/ui/Icon';
import { t } from '@/i18n/messages';
import { tripEnd } from './tripLabels';
import type { TripPlace } from './tripPlace';

interface PlaceWords {
  icon: IconName;
  title: string;
  detail?: string;
  isEmpty?: boolean;
}

/** How a form shows one end of a trip. `home` is the label of the business's start place. */
export function placeRow({ label, clientName }: TripPlace, home: string | undefined): PlaceWords {
  if (!label) return { icon: 'search', title: t('mileage.placeChoose'), isEmpty: true };
  if (label === home) {
    const { name, address } = tripEnd('start', label);
    return { icon: 'home-outline', title: name, detail: address };
  }
  const { name, address } = tripEnd('custom', label);
  if (clientName) return { icon: 'person-outline', title: name, detail: address };
  return /^\d/.test(label)
    ? { icon: 'location-outline', title: address }
    : { icon: 'location-outline', title: name, detail: address };
}
