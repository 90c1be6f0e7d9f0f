import type { IconName } from '@/app/ui/Icon';
import type { MapChoice } from '@/app/ui/mapLauncher';
import { Sheet } from '@/app/ui/Sheet';
import { t, type TextKey } from '@/i18n/messages';
import { SheetRow } from './ui/SheetRow';

const CHOICES: [MapChoice, labelKey: TextKey, IconName][] = [
  ['google', 'client.googleMaps', 'map-outline'],
  ['waze', 'client.waze', 'car-outline'],
  ['apple', 'client.appleMaps', 'compass-outline'],
  ['copy', 'client.copyAddress', 'copy-outline'],
];

interface Props {
  visible: boolean;
  onChoose: (choice: MapChoice) => void;
  onClose: () => void;
}

export const NavigateSheet = ({ visible, onChoose, onClose }: Props) => (
  <Sheet visible={visible} title={t('client.navigateWith')} onClose={onClose}>
    {CHOICES.map(([choice, labelKey, icon]) => (
      <SheetRow key={choice} label={t(labelKey)} icon={icon} onPress={() => onChoose(choice)} />
    ))}
  </Sheet>
);
