export type { ReanchorIntent } from '@/core/offline/steps';

/** Which visits of a series a change is for. */
export type RecurringDateScope = 'this_one' | 'all_following' | 'cancel';

export interface MoveJobResult {
  /** The new day was saved, or queued. */
  dateSaved: boolean;
  orderSaved: boolean;
  seriesReanchored: boolean;
  crewNotified: boolean;
  queuedOffline: boolean;
  /** The rest of the series moves later. */
  seriesQueued: boolean;
  seriesRefused: boolean;
  /** The caller may offer to tell the client of the new day. */
  canTellClient: boolean;
  /** "missing_business", "cancelled", or a text for the user. */
  refusedReason?: string;
}

export interface JobDeleteResult {
  archived: boolean;
  /** The visit wasn't deleted, as somebody has changed it since the user saw it. */
  isChanged: boolean;
  /** Money was taken, or is on its way. */
  blockedByPayment: boolean;
  /** The visit's invoice stays, as it bills other work too. */
  isInvoiceKept: boolean;
  /** The later visits stayed. */
  sweepFailed: boolean;
  /** How many later visits of this client and service stayed, as they belong to another series. */
  otherLineageRemaining: number;
}
