import type { SupabaseClient } from '@supabase/supabase-js';
import { Temporal } from 'temporal-polyfill';
import { z } from 'zod';
import { bodyOf, type Handler, Refusal } from '../_shared/answer.ts';
import { businessDayOf } from '../_shared/businessDay.ts';
import { serverClient } from '../_shared/clients.ts';
import {
  changeContract,
  type Contract,
  type ContractRecords,
  documentUrl,
  readContract,
} from '../_shared/contractRecords.ts';
import { renderCancellationNotice } from '../_shared/contracts/cancellationNotice.ts';
import {
  type ContractPageAnswer,
  type ContractPageRequest,
  type ContractReadAnswer,
  type ContractStanding,
  MOST_NAME_LETTERS,
} from '../_shared/contracts/pageWire.ts';
import { coolingOffDeadlineForState } from '../_shared/contracts/stateRules.ts';
import { tidy } from '../_shared/contracts/text.ts';
import { addressOf } from '../_shared/limits.ts';
import { storableText } from '../_shared/storable.ts';
import { mileageTz } from '../_shared/zone.ts';

const MOST_BROWSER_LETTERS = 500;

const token = z.string().regex(/^[\w-]{1,200}$/);
const name = z
  .string()
  .transform((text) => tidy(storableText(text)))
  .pipe(z.string().min(1).max(MOST_NAME_LETTERS));
const Body = z.discriminatedUnion('action', [
  z.object({ action: z.literal('read'), token }),
  z.object({ action: z.literal('accept'), token, name }),
  z.object({ action: z.literal('cancel'), token }),
]) satisfies z.ZodType<ContractPageRequest>;

/** Serves the page on which a client reads, accepts and cancels. Nobody is signed in: the share token is the right. */
export const handler: Handler = async (request, env) => {
  const body = await bodyOf(request, Body, 4096);
  return Response.json(await serve(serverClient(env), request, body));
};

async function serve(
  server: SupabaseClient,
  request: Request,
  body: z.output<typeof Body>,
): Promise<ContractReadAnswer | ContractPageAnswer> {
  const records = await readContract(server, { share_token: body.token });
  // Until it is sent, a contract is the business's own affair.
  if (!records || records.contract.status === 'draft') return { success: false, code: 'not_found' };
  if (body.action === 'read') return read(server, records);

  const changes = body.action === 'accept' ? signature(records, request, body.name) : withdrawal(records);
  if (!changes || (await changeContract(server, records.contract, changes))) return { success: true };
  // It was changed meanwhile, perhaps by a second tap.
  return serve(server, request, body);
}

async function read(
  server: SupabaseClient,
  { contract, business }: ContractRecords,
): Promise<ContractReadAnswer> {
  const { status, terms, document_path, signed_name, signed_at, cancelled_at, cancelled_by } = contract;
  // If it fails, the contract was changed at this moment, and may be opened again.
  if (status === 'sent' && !contract.viewed_at) {
    await changeContract(server, contract, { viewed_at: new Date().toISOString() });
  }
  const dayOf = (moment: string) => businessDayOf(business, new Date(moment));
  const { title, sections, acceptanceText } = contract.rendered!;
  return {
    success: true,
    language: terms?.language === 'es' ? 'es' : 'en',
    standing: standingOf(contract),
    seller: tidy(terms?.business?.name),
    document: { title, sections, acceptanceText },
    pdf: document_path
      ? { name: contract.document_name ?? title, url: await documentUrl(server, document_path) }
      : null,
    signature: signed_at ? { name: signed_name ?? '', day: dayOf(signed_at) } : null,
    canCancelUntil: canCancel(contract) ? contract.cooling_off_deadline : null,
    notice: contract.cancellation_notice,
    endDay: cancelled_by === 'client' ? dayOf(cancelled_at!) : contract.effective_end_date,
  };
}

function standingOf({ status, cancelled_by, signed_at }: Contract): ContractStanding {
  if (status === 'signed') return 'signed';
  if (status !== 'cancelled') return 'open';
  if (cancelled_by === 'client') return 'cancelled';
  return signed_at ? 'ended' : 'withdrawn';
}

/** Null when this very signature is there already. */
function signature(
  { contract, business }: ContractRecords,
  request: Request,
  signed_name: string,
): Partial<Contract> | null {
  const { status, terms } = contract;
  if (status === 'signed' && contract.signed_name === signed_name) return null;
  if (status !== 'sent') throw new Refusal('closed');

  const transactionDate = businessDayOf(business);
  const state = terms?.client?.state;
  const deadline = coolingOffDeadlineForState(transactionDate, state)!;
  const zone = mileageTz(business.tzid, business.country) ?? 'UTC';
  const midnight = Temporal.PlainDate.from(deadline).add({ days: 1 }).toZonedDateTime(zone);
  return {
    status: 'signed',
    signed_at: new Date().toISOString(),
    signed_name,
    signed_ip: addressOf(request),
    signed_user_agent: request.headers.get('user-agent')?.slice(0, MOST_BROWSER_LETTERS) ?? null,
    cooling_off_deadline: deadline,
    cooling_off_ends_at: midnight.toInstant().toString(),
    cancellation_notice: renderCancellationNotice(
      terms?.language,
      terms?.business,
      { transactionDate, deadline },
      state,
    ),
  };
}

const canCancel = ({ status, cooling_off_ends_at }: Contract): boolean =>
  status === 'signed' && !!cooling_off_ends_at && Date.now() < Date.parse(cooling_off_ends_at);

/** Null when the client has cancelled already. The database ends the season and stops AutoPay. */
function withdrawal({ contract }: ContractRecords): Partial<Contract> | null {
  if (contract.cancelled_by === 'client') return null;
  if (!canCancel(contract)) throw new Refusal('closed');
  return { status: 'cancelled', cancelled_by: 'client', cancelled_at: new Date().toISOString() };
}
