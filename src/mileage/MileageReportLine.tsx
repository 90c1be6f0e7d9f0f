interface Props {
  country?: string;
  /** The first and last day; null for all time. */
  startKey: string | null;
  endKey: string | null;
  linkToTrips?: boolean;
  /** Called before that link leaves the report. */
  onLeave?: () => void;
}

/** Draws nothing yet: no trips are recorded. */
export const MileageReportLine = (_period: Props) => null;
