interface Props {
  businessId: string;
  /** The first and last day; null for all time. */
  startKey: string | null;
  endKey: string | null;
  country?: string;
  /** Whether the member may mark the period as lodged. */
  canLodge: boolean;
  /** The figures are loaded again when it changes. */
  revision?: number;
}

/** Draws nothing yet: there are no figures for the activity statement. */
export const BasSummaryCard = (_period: Props) => null;
