import type { NeedsYouCounts } from '../attention/counts';
import type { Tone } from '../ui/tones';

/** Offline notes show while they may be needed: without a network, or while some wait to be booked. */
export const showOfflineNotesEntry = (isOffline: boolean, noteCount: number): boolean =>
  isOffline || noteCount > 0;

interface Mark {
  count: number;
  tone: Tone;
}

/** Declined invoices only colour the mark, as `owed` counts them already. */
export function invoiceMark(counts: NeedsYouCounts, seesFinances: boolean): Mark {
  const { toInvoice, bounced, bouncedUnknown, owed, declined, bank, bankBroken, bankUnknown } = counts;
  const money = seesFinances ? owed + bank + bankBroken + bankUnknown : 0;
  const count = toInvoice + bounced + bouncedUnknown + money;
  if (declined + bounced + bankBroken > 0) return { count, tone: 'danger' };
  return { count, tone: owed + bank > 0 ? 'warning' : 'primary' };
}
