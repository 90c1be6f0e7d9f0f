import { Temporal } from 'temporal-polyfill';
import type { Region } from '../../region.ts';
import type { BankLine } from '../cards/ledger.ts';

/** A line to add to an account: by default of today, and posted. */
export type NewLine = Pick<BankLine, 'description' | 'cents'> &
  Partial<Pick<BankLine, 'day' | 'status' | 'currency'>>;

const ZONES: Record<Region, string> = {
  AU: 'Australia/Brisbane',
  US: 'America/Chicago',
  UK: 'Europe/London',
};

export const bankDay = (region: Region, daysAgo = 0): string =>
  Temporal.Now.plainDateISO(ZONES[region]).subtract({ days: daysAgo }).toString();
