// What an accountant's report and the function tell each other.

export interface CrewPayRequest {
  businessId: string;
  /** The first and last day. Null leaves that end open. */
  startKey: string | null;
  endKey: string | null;
  /** Whether the report counts the business as registered for sales tax. */
  isRegistered: boolean;
}

/** The crew's pay that the expenses don't include yet. */
export interface MissingCrewPay {
  total: number;
  /** How many members worked hours that have no rate. */
  missingRates: number;
}

export type CrewPayAnswer =
  /** `crew` is null if no crew pay is missing from the expenses. */
  { success: true; crew: MissingCrewPay | null } | { success: false; code: string };
