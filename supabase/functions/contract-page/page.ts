import { businessDayOf } from '../_shared/businessDay.ts';
import type { Server } from '../_shared/clients.ts';
import {
  changeContract,
  type Contract,
  type ContractRecords,
  uploadedContractUrl,
} from '../_shared/contractRecords.ts';
import type { ContractPage, ContractStanding } from '../_shared/contracts/pageWire.ts';
import { tidy } from '../_shared/contracts/text.ts';
import { logoUrlOf } from '../_shared/documents/logo.ts';
import { canCancel } from './signing.ts';

/**
 * Whether an unsigned contract is void: its season was ended, or its quote withdrawn, after the contract was last sent.
 * Linking another season opens the contract again.
 */
export async function checkObsolete(
  server: Server,
  { id, status, last_sent_at }: Contract,
): Promise<boolean> {
  if (status !== 'sent') return false;
  const read = server
    .from('contracts')
    .select(
      `season:seasonal_plans(billing_status, updated_at),
      offer:invoices(status, updated_at,
        seasons:seasonal_plans!seasonal_plans_origin_quote_id_fkey(billing_status, updated_at))`,
    )
    .eq('id', id);
  const { season, offer } = (await read.single().throwOnError()).data;
  const ended = [season ?? offer?.seasons ?? []]
    .flat()
    .filter(({ billing_status }) => billing_status === 'cancelled');
  const withdrawn = !season && offer?.status === 'void' ? [offer] : [];
  return [...ended, ...withdrawn].some(({ updated_at }) => updated_at > last_sent_at!);
}

/** Also records when the client first opens the page. */
export async function openContractPage(
  server: Server,
  { contract, business }: ContractRecords,
): Promise<ContractPage> {
  const { status, terms, viewed_at, signed_name, signed_at, signed_zone, cancelled_at, cancelled_by } =
    contract;
  // If something else changes the contract at this moment, the next opening is recorded instead.
  if (status === 'sent' && !viewed_at)
    await changeContract(server, contract, { viewed_at: new Date().toISOString() });

  const place = { ...business, tzid: signed_zone };
  const dayOf = (moment: string) => businessDayOf(place, new Date(moment));
  return {
    language: terms?.language === 'es' ? 'es' : 'en',
    standing: standingOf(contract),
    seller: tidy(terms?.business?.name),
    logo: logoUrlOf(server, business),
    document: documentOf(contract),
    pdf: await pdfOf(server, contract),
    signature: signed_at ? { name: signed_name!, day: dayOf(signed_at) } : null,
    canCancelUntil: canCancel(contract) ? contract.cooling_off_deadline : null,
    endDay: cancelled_by === 'client' ? dayOf(cancelled_at!) : contract.effective_end_date,
  };
}

function standingOf({ status, cancelled_by, signed_at }: Contract): ContractStanding {
  if (status === 'signed') return 'signed';
  if (status !== 'cancelled') return 'open';
  if (cancelled_by === 'client') return 'cancelled';
  return signed_at ? 'ended' : 'withdrawn';
}

function documentOf({ rendered, cancellation_notice: notice }: Contract): ContractPage['document'] {
  const { title, sections, acceptanceText } = rendered!;
  const withDates = sections.map((section) => (section.heading === notice?.heading ? notice : section));
  return { title, sections: withDates, acceptanceText };
}

async function pdfOf(
  server: Server,
  { id, title, document_path, document_name }: Contract,
): Promise<ContractPage['pdf']> {
  if (!document_path) return null;
  const url = await uploadedContractUrl(server, document_path);
  // Nobody must accept an agreement that can't be read.
  if (!url) throw new Error(`The PDF of contract ${id} is gone`);
  return { name: document_name ?? title, url };
}
