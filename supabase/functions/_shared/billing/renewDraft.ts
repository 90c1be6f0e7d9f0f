import type { Server } from '../clients.ts';
import { CONTRACTS_FOR_PRICE } from '../contracts/agreedPrice.ts';
import type { Row } from '../database.ts';
import { fetchBusiness } from '../documents/records.ts';
import { isUnsentInvoiceDraft } from '../invoices/choices.ts';
import { type BilledVisit, usableAuthorities, visitDraft } from './drafts.ts';

/** Updates an unsent draft to what would be sent today. Returns whether it was out of date. */
export async function renewDraft(server: Server, invoice: Row<'invoices'>): Promise<boolean> {
  const { id, user_id, client_id, items, updated_at } = invoice;
  if (!items || !isUnsentInvoiceDraft(invoice)) return false;
  // Skips the archived job that only serves to charge an invoice without a visit.
  const read = server
    .from('jobs')
    .select<string, BilledVisit>(`*, client:clients(*, ${CONTRACTS_FOR_PRICE})`)
    .match({ invoice_id: id, user_id, archived: false });
  const [{ data: visits }, business, authorities] = await Promise.all([
    read.throwOnError(),
    fetchBusiness(server, user_id),
    client_id ? usableAuthorities(server, { merchant_id: user_id, client_id }) : null,
  ]);
  const [visit, another] = visits;
  // A draft for several visits can't be made from one of them.
  if (!visit || another) return false;
  const parties = { business, client: visit.client, authority: authorities?.get(client_id!) };
  const draft = visitDraft({ ...visit, invoice }, parties);
  if (draft.items === items || !('share_token' in draft)) return false;
  const { price: _price, share_token: _token, ...columns } = draft;
  // Doesn't overwrite what a member has saved or sent meanwhile.
  const write = server.from('invoices').update(columns).match({ id, updated_at }).select('id');
  if ((await write.throwOnError()).data.length) {
    // Setting `invoice_id` clears the visit's `drafted_work`.
    const asRead = { id: visit.id, updated_at: visit.updated_at };
    await server.from('jobs').update({ invoice_id: id }).match(asRead).throwOnError();
  }
  return true;
}
