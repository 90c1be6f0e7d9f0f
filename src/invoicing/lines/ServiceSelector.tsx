/** A service of the business's list, as offered where a line is described. */
export interface ServicePreset {
  name: string;
  /** Shown as it is. */
  price: string | number;
  /** In minutes. */
  duration?: number | string;
}

interface Props {
  value: string;
  /** Typed text comes alone; a chosen preset brings its price, and its length if it has one. */
  onSelect: (description: string, price?: string | number, durationMinutes?: number) => void;
  presets?: readonly ServicePreset[];
}

export const ServiceSelector = (_props: Props) => null;
