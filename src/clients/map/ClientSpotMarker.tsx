/*
 * Draws one pin for a group of clients. The helpers work out its look and label from plain values,
 * and the marker takes the results as props.
 */
import { memo } from 'react';
import { useTheme } from '@/app/ui/theme';
import { t, tPlural } from '@/i18n/messages';
import { MapPin } from '@/platform/map';
import type { PinGroup } from '../details/clientPins';

interface Look {
  opacity: number;
  zIndex: number;
}

interface Props extends Look {
  group: PinGroup;
  selected: boolean;
  label: string;
  onSelect: (groupKey: string) => void;
}

/**
 * Selection outranks dimming: a selected pin that is dimmed gets 0.6 and stays on top at 3, while
 * other dimmed pins get 0.25 and lie lowest at 1.
 */
export function markerLook(isSelected: boolean, isDimmed: boolean): Look {
  if (isSelected) return { opacity: isDimmed ? 0.6 : 1, zIndex: 3 };
  return isDimmed ? { opacity: 0.25, zIndex: 1 } : { opacity: 1, zIndex: 2 };
}

export const markerLabel = ({ clients }: PinGroup): string =>
  clients.length > 1
    ? tPlural('clients.mapClientsHere', clients.length)
    : clients[0]?.name || t('clients.unnamed');

export const ClientSpotMarker = memo(function ClientSpotMarker({ group, selected, onSelect, ...pin }: Props) {
  const { primary, warning } = useTheme();
  return (
    <MapPin {...pin} at={group} color={selected ? warning : primary} onPress={() => onSelect(group.key)} />
  );
});
