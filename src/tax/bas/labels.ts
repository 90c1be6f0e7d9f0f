import type { TextKey } from '@/i18n/messages';

// The fields of the activity statement, by their codes on the form. Only "net" has none.

/** What most businesses fill in. */
export const BAS_LABEL_ORDER = ['G1', '1A', '1B', 'net'] as const;
export const BAS_FULL_LABEL_ORDER = ['G2', 'G3', 'G10', 'G11'] as const;

export type BasLabel = (typeof BAS_LABEL_ORDER)[number] | (typeof BAS_FULL_LABEL_ORDER)[number];

export const BAS_LABEL_NAME_KEYS: Record<BasLabel, TextKey> = {
  G1: 'bas.labelG1',
  G2: 'bas.labelG2',
  G3: 'bas.labelG3',
  G10: 'bas.labelG10',
  G11: 'bas.labelG11',
  '1A': 'bas.label1A',
  '1B': 'bas.label1B',
  net: 'bas.labelNet',
};
