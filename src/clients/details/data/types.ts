import type { Row } from '@/core/database';
import type { ClientProperty } from '../../properties/properties';
import type { SavedClient } from '../../types';
import type { Authority } from '../autopay/authority';
import type { ClientInvoice } from './clientInvoices';
import type { fetchClientJobs, fetchClientQuotes } from './pageData';

/** A job with its client (`clients`) and a part of its invoice. */
export type ClientJob = Awaited<ReturnType<typeof fetchClientJobs>>[number];
export type ClientQuote = Awaited<ReturnType<typeof fetchClientQuotes>>[number];

/** A list that is loaded separately, so that the page doesn't wait for it. After a failure the old rows stay. */
export interface SideList<Item> {
  rows: Item[];
  /** True until the first load has ended. */
  loading: boolean;
  failed: boolean;
}

/** Unchanged data stays the same object after a reload. */
export interface ClientDetails {
  /** Stays through a failed load. Null before the first answer, and when there is no such client. */
  client: SavedClient | null;
  /** The latest 200, newest first. */
  jobs: ClientJob[];
  /** Newest first, without the void ones. */
  quotes: ClientQuote[];
  /** The business's row, also when a member of the office is signed in. */
  userProfile: Row<'profiles'> | null;
  authority: Authority;
  /** The service addresses besides the main one. */
  properties: SideList<ClientProperty>;
  /** Newest first, without quotes. Empty for a member without the finance right. */
  invoices: SideList<ClientInvoice>;
  /** A load is running, and there is no client to show meanwhile. */
  loading: boolean;
  refreshing: boolean;
  /** Why the client couldn't be read, in words. */
  error: string | null;
  /** The jobs, the quotes or AutoPay couldn't be read. They are as last read, so an empty list may be wrong. */
  isIncomplete: boolean;
}
