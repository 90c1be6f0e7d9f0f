import { createHash } from 'node:crypto';
import { Refusal } from '../_shared/answer.ts';
import { businessDayOf } from '../_shared/businessDay.ts';
import type { Server } from '../_shared/clients.ts';
import {
  changeContract,
  type Contract,
  type ContractRecords,
  contractUrlOf,
  uploadedContractUrl,
} from '../_shared/contractRecords.ts';
import { canonicalJson } from '../_shared/contracts/canonicalJson.ts';
import { contractInviteText } from '../_shared/contracts/messages.ts';
import { buildSnapshot } from '../_shared/contracts/render.ts';
import {
  CONTRACT_TEMPLATE_ID,
  type TermsProblem,
  validateContractTerms,
  validateUploadTerms,
} from '../_shared/contracts/terms.ts';
import type { ContractRefused, SendAnswer, SendRequest } from '../_shared/contracts/wire.ts';
import { addresseeOf } from '../_shared/documents/records.ts';
import type { MailContext } from '../_shared/mail/clientMail.ts';
import type { MailOutcome } from '../_shared/mail/service.ts';
import { mileageTz } from '../_shared/zone.ts';
import { whyNotForSeason } from './link.ts';
import { contractMailFor, sendNow } from './mails.ts';

const AGAIN_AFTER_MS = 60_000;

/**
 * Freezes a draft's text and opens its page to the client, or sends the link of a sent contract again. Only e-mails are
 * sent from here: texts and shared links leave from the member's phone.
 */
export async function send(
  post: MailContext,
  records: ContractRecords,
  { channel, expected_updated_at }: SendRequest,
): Promise<SendAnswer | ContractRefused | null> {
  const { server, env } = post;
  const { contract, business, client } = records;
  const { status, terms, last_sent_at } = contract;
  if (business.country !== 'US') return { success: false, code: 'contracts_unavailable' };
  if (status !== 'draft' && status !== 'sent') throw new Refusal('not_sendable');
  // Refuses a draft that was sent or changed meanwhile, so that it isn't sent twice.
  if (expected_updated_at !== (status === 'draft' ? contract.updated_at : null))
    throw new Refusal('draft_changed');
  if (last_sent_at && Date.now() - Date.parse(last_sent_at) < AGAIN_AFTER_MS) throw new Refusal('too_soon');

  const frozen = status === 'draft' ? await freeze(server, records) : {};
  if ('code' in frozen) return frozen;

  const url = contractUrlOf(env, contract);
  const isMailed = channel === 'email' || channel === 'both';
  const invitation = contractInviteText(terms?.language, addresseeOf(client), terms?.business?.name, url);
  const mail = isMailed ? await contractMailFor(post, records, 'invite', invitation) : null;
  if (isMailed && !mail) throw new Refusal('client_email_missing');

  const sending = {
    status: 'sent',
    sent_via: channel,
    last_sent_at: new Date().toISOString(),
    send_count: contract.send_count + 1,
  } as const;
  if (!(await changeContract(server, contract, { ...frozen, ...sending }, mail))) return null;
  return { success: true, url, email: mail && fateOf(await sendNow(post, records, mail)) };
}

function fateOf(outcome: MailOutcome): SendAnswer['email'] {
  if (outcome.fate !== 'failed') return outcome.fate;
  return outcome.isBusy ? 'queued' : 'attention';
}

/** The final text for the client, with its hash. */
async function freeze(
  server: Server,
  { contract, business }: ContractRecords,
): Promise<Partial<Contract> | ContractRefused> {
  const { source, title, document_path, seasonal_plan_id } = contract;
  const missing: ContractRefused['missing'] = problemsOf(contract);
  // The client's time to cancel ends at the business's midnight.
  if (!mileageTz(business.tzid)) missing.push('business_timezone');
  if (missing.length) return { success: false, code: 'terms_incomplete', missing };
  if (document_path && !(await uploadedContractUrl(server, document_path)))
    throw new Refusal('document_missing');
  const mismatch = seasonal_plan_id && (await whyNotForSeason(server, contract, seasonal_plan_id));
  if (mismatch) return mismatch;

  const terms = { ...contract.terms, sellerSignedDate: businessDayOf(business) };
  const rendered = buildSnapshot(source, title, terms);
  const rendered_sha256 = createHash('sha256').update(canonicalJson(rendered)).digest('hex');
  return { terms, rendered, rendered_sha256, frozen_at: new Date().toISOString() };
}

function problemsOf({ source, terms }: Contract): TermsProblem[] {
  if (source === 'upload') return validateUploadTerms(terms ?? {});
  const problems = validateContractTerms(terms ?? {});
  // The server has the text of this template only. A contract with another one is refused, as if its service
  // description were missing.
  return terms?.template === CONTRACT_TEMPLATE_ID ? problems : ['service_description', ...problems];
}
