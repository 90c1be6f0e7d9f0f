// What an accountant's report and the function tell each other.

export interface CrewPayRequest {
  businessId: string;
  /** The first and last day. Null leaves that end open. */
  startKey: string | null;
  endKey: string | null;
  /** Whether the report takes the business as registered for the tax on sales, which it then claims back. */
  isRegistered: boolean;
}

/** What the crew costs beside the pay among the expenses. */
export interface CrewPaySum {
  total: number;
  /** How many members worked hours that have no rate. */
  missingRates: number;
}

export type CrewPayAnswer =
  /** Null when the expenses have all pay, and when there is no crew. */
  { success: true; crew: CrewPaySum | null } | { success: false; code: string };
