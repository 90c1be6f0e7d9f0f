import { callPublicFunction } from '@/app/site/siteData';
import { askAllRegions, sessionHeaders } from '@/app/site/siteSession';
import { guestBackendClient, enterAsGuest } from '@/core/backend/guest';
import { bundledConfig, getClient, REGIONS, type RegionConfig } from '@/core/backend/state';

import { compareTexts } from '@/core/compareTexts';
import { dataOf, messageOf } from '@/core/net';
import { readAllPages } from '@/core/readAllPages';
import { compareNames } from '../../../supabase/functions/_shared/names';
import { mileageTz } from '../../../supabase/functions/_shared/zone';
import type { ReceiptAnswer, ReceiptRequest } from '../../../supabase/functions/books-receipt/wire';

import type { DayRange } from '../report/periodRange';

/** A business that lets the accountant read its books. */
export interface Books {
  id: string;
  name: string;
  country: string | null;
  tzid: string | null;
  region: RegionConfig;
}

interface Found {
  success: true;
  books: Books[];
}

/** The books in the regions that answered, and these regions' addresses. Null when the session has ended. */
export async function findBooks(session: string) {
  const found = await askAllRegions<Found>((backendUrl) => booksIn(backendUrl, session));
  if (!found) return null;
  const books = found.answers.flatMap((answer) => answer.books).sort((a, b) => compareNames(a.name, b.name));
  // The accountant's books may be in the region that didn't answer.
  const { isPartial, isUnjoined } = found;
  if (!books.length && isPartial && !isUnjoined) throw new Error('A region is missing');
  return { books, isPartial, isUnjoined, regions: found.answers.map(({ backendUrl }) => backendUrl) };
}

async function booksIn(
  backendUrl: string,
  session: string,
): Promise<Found | { success: false; code: string }> {
  const region = REGIONS.map(bundledConfig).find(({ url }) => url === backendUrl)!;
  try {
    const rows = await dataOf(guestBackendClient(region, sessionHeaders(session)).rpc('books_to_read'));
    const books = rows.map(({ id, name, country, tzid }): Books => ({
      id,
      name: name || '–',
      country,
      // Without a time zone, the browser's would count, and the accountant may be in another country.
      tzid: mileageTz(tzid, country),
      region,
    }));
    return { success: true, books };
  } catch (failure) {
    if (messageOf(failure) !== 'Access denied') throw failure;
    return { success: false, code: 'not_signed_in' };
  }
}

/** Makes the app's reports and files use this business's books. */
export const enterBooksAsGuest = (books: Books, session: string, onRefused: () => void): void =>
  enterAsGuest(books.region, books, sessionHeaders(session), onRefused);

/** The invoices that were issued in these days, the newest first. */
export const fetchIssuedInvoices = (businessId: string, { startKey, endKey }: DayRange) =>
  readAllPages(
    () =>
      getClient()
        .from('invoices')
        .select(
          `id, invoice_number, issue_date, due_date, status, total_amount, net_amount, fees_passed,
          client:clients(name)`,
        )
        .eq('user_id', businessId)
        .eq('type', 'invoice')
        .not('status', 'in', '(draft,void)')
        .gte('issue_date', startKey)
        .lte('issue_date', endKey)
        .order('issue_date', { ascending: false })
        .order('invoice_number', { ascending: false })
        .order('id'),
    {
      compare: (a, b) =>
        compareTexts(b.issue_date!, a.issue_date!) || (b.invoice_number ?? 0) - (a.invoice_number ?? 0),
    },
  );

/** A link to an expense's receipt, valid for a few minutes. */
export async function fetchReceiptUrl(
  { id, region }: Books,
  expense: string,
  session: string,
): Promise<string> {
  const request: ReceiptRequest = { business: id, expense };
  const answer = await callPublicFunction<ReceiptAnswer>(
    region.url,
    'books-receipt',
    request,
    sessionHeaders(session),
  );
  if (!answer.success) throw new Error(answer.code);
  return answer.link;
}
