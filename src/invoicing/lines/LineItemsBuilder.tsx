import type { LineItem } from './lineItems';
import type { ServicePreset } from './ServiceSelector';

export interface PickedService {
  name: string;
  price?: number;
  /** In minutes. */
  duration?: number;
}

interface Props {
  lines: readonly LineItem[];
  /** Gets all lines anew with each change. */
  onChange: (lines: LineItem[]) => void;
  presets?: readonly ServicePreset[];
  currencySymbol?: string;
  /** How often the job repeats, "unknown" while that isn't chosen: extras can then come on every Nth visit alone. */
  cadenceFrequency?: string | null;
  /** A preset was chosen for the first line. */
  onPrimaryServicePicked?: (service: PickedService) => void;
}

export const LineItemsBuilder = (_props: Props) => null;
