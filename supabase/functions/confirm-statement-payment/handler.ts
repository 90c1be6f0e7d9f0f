/*
 * Takes a user's answer to a stored proposal about a bank deposit, and either keeps a refusal or
 * has the deposit recorded. The request names only the proposal and a choice among its candidates;
 * the deposit and what each candidate pays come from the stored row. Whether anything was recorded
 * is judged by reading the deposit's record, found by its fingerprint, before and after the
 * attempt. So a repeated request finds the first one's record and is answered from it.
 */
import { z } from 'zod';
import { bodyOf, type Env, type Handler, logFault, Refusal } from '../_shared/answer.ts';
import { candidateKey } from '../_shared/bank/candidateKey.ts';
import { prepaidVisitsOf } from '../_shared/bank/invoiceFacts.ts';
import type { MatchCandidate, SettleChoice, StatementCredit } from '../_shared/bank/types.ts';
import { SUPPORTED_LANGUAGES } from '../_shared/language.ts';
import { type FinanceCaller, financeCallerOf } from '../_shared/statements/financeCaller.ts';
import { isSameDeposit, settledLines } from '../_shared/statements/feedDeposits.ts';
import { recordCredit, type RecordedCredit } from './recordCredit.ts';

/**
 * In lower case, since ids are compared as text below, in the candidates' keys and in `isFor`.
 */
const id = z.guid().toLowerCase();
const Answer = z.object({
  proposal: id,
  invoiceIds: z.array(id).default([]),
  jobId: id.optional(),
  clientId: id.optional(),
  settle: z.enum(['full', 'discount', 'job', 'income', 'reject']).optional(),
  language: z.enum(SUPPORTED_LANGUAGES).default('en'),
});

/**
 * Records the user's answer to a proposal of `reconcile-statement`: whether a deposit on a bank statement has paid the
 * proposed invoices or work. Repeating the request changes nothing.
 */
export const handler: Handler = async (request, env) => {
  // The `await` keeps a rejection inside this `try`. If the promise were returned as it is, the
  // `catch` would never see its error.
  try {
    return await takeAnswer(request, env);
  } catch (error) {
    // A refusal carries its own code, so it goes on unchanged. Only other errors are logged and
    // answered here.
    if (error instanceof Refusal) throw error;
    logFault(error);
    // The payment may have been recorded all the same. So this answer has no `code`: from a code, the app would
    // conclude that nothing was recorded.
    return Response.json({ success: false }, { status: 500 });
  }
};

async function takeAnswer(request: Request, env: Env): Promise<Response> {
  const bookkeeper = await financeCallerOf(request, env);
  const { proposal, settle, language, ...chosen } = await bodyOf(request, Answer);
  const { credit, candidates, settled_lines } = await proposalOf(bookkeeper, proposal);
  // The ids are joined in the order in which the request lists them: a and b give "a,b", b and a
  // give another key. With neither a job nor invoices, the key stands for income from the client.
  const key = chosen.jobId ?? (chosen.invoiceIds.join(',') || `income:${chosen.clientId}`);
  const candidate = candidates.find((one) => candidateKey(one) === key);
  if (!candidate) throw new Refusal('reconcile_invalid_selection');
  // Has to come before `modeOf`, which takes "reject" for no candidate.
  if (settle === 'reject') {
    await refuse(bookkeeper, credit, key);
    return Response.json({ success: true });
  }

  const mode = modeOf(candidate, settle);
  let recorded = await recordOf(bookkeeper, credit);
  // A reopened record is written again only if the deposit in the proposal was already marked as
  // reopened. If it was reopened later, this block is skipped and the request ends in
  // `reconcile_receipt_changed`.
  if (!recorded || (recorded.is_reopened && credit.isReopened)) {
    // The bank feed may have brought the same deposit meanwhile.
    const lines = await settledLines(bookkeeper, credit.date);
    // Lines listed in the proposal's `settled_lines` don't count. A line that isn't among them and
    // shows the same deposit has used it up.
    const isUsed = lines.some((line) => !settled_lines.includes(line.id) && isSameDeposit(credit, line));
    if (isUsed) throw new Refusal('reconcile_credit_used');
    const others = lines.map((line) => line.id);
    // The error is kept as a value, and is undefined after a success, because the next read
    // decides whether it matters.
    const failure: unknown = await recordCredit(bookkeeper, credit, candidate, mode, language, others).catch(
      (error: unknown) => error,
    );
    // Read again even after a failure: the same answer may have been recorded meanwhile, such as from another phone.
    recorded = await recordOf(bookkeeper, credit);
    // A failure is dropped if there is now a record that isn't reopened. The checks below then
    // tell whether it says the same as this answer.
    if (!recorded || (recorded.is_reopened && failure)) throw failure;
  }
  const { amount_cents: amountCents } = recorded;
  if (recorded.is_reopened) throw new Refusal('reconcile_receipt_changed');
  // The deposit may have been recorded with another answer, such as "discount" where this request
  // says "full". The record stays, and the answer tells what it says.
  if (recorded.mode !== mode || !isFor(recorded, candidate)) {
    const refusal = { code: 'reconcile_settle_conflict', settled: { mode: recorded.mode, amountCents } };
    return Response.json({ success: false, ...refusal }, { status: 400 });
  }
  const prepaidWarnings = await lostVisits(bookkeeper, recorded.invoice_ids);
  return Response.json({ success: true, amountCents, prepaidWarnings });
}

async function proposalOf(
  { server, business, memberId }: FinanceCaller,
  proposal: string,
): Promise<{ credit: StatementCredit; candidates: MatchCandidate[]; settled_lines: string[] }> {
  // The id alone isn't enough: the proposal must belong to this business and this member and must
  // not have expired. In each of these cases no row comes back, and the refusal is the same.
  const { data } = await server
    .from('statement_proposals')
    .select('credit, candidates, settled_lines')
    .match({ id: proposal, user_id: business.id, member_id: memberId })
    .gt('expires_at', new Date().toISOString())
    .maybeSingle()
    .throwOnError();
  if (!data) throw new Refusal('reconcile_proposal_expired');
  return data;
}

async function refuse(
  { server, business }: FinanceCaller,
  { fingerprint }: StatementCredit,
  candidate_key: string,
): Promise<void> {
  // Kept by the deposit's fingerprint and not by the proposal's id, so it outlasts the proposal.
  // Refusing the same candidate twice leaves the first row as it is.
  const refusal = { user_id: business.id, fingerprint, candidate_key };
  await server.from('statement_refusals').upsert(refusal, { ignoreDuplicates: true }).throwOnError();
}

function modeOf({ short, job, note }: MatchCandidate, settle?: SettleChoice): RecordedCredit['mode'] {
  const isShort = settle === 'full' || settle === 'discount';
  // An invoice paid short needs "full" or "discount", a job needs "job", and income needs
  // "income". Other candidates take no `settle` at all, which becomes "exact". `short` is tested
  // first, so it decides even if the candidate has a note.
  const fits = short ? isShort : job ? settle === 'job' : note === 'income' ? settle === 'income' : !settle;
  if (!fits) throw new Refusal('reconcile_invalid_selection');
  return settle ?? 'exact';
}

type Recorded = RecordedCredit & { is_reopened: boolean };

async function recordOf(
  { server, business }: FinanceCaller,
  { fingerprint }: StatementCredit,
): Promise<Recorded | null> {
  const { data } = await server
    .from('statement_credits')
    .select('mode, amount_cents, invoice_ids, job_id, client_id, is_reopened')
    .match({ user_id: business.id, fingerprint })
    .maybeSingle()
    .throwOnError();
  return data;
}

function isFor({ mode, invoice_ids, job_id, client_id }: Recorded, candidate: MatchCandidate): boolean {
  if (candidate.job) return job_id === candidate.job.id;
  // The candidate can't name the invoice for income, as that is drafted only while recording. So
  // the client is compared instead.
  if (mode === 'income') return client_id === candidate.clientId;
  // Compared in order, as one text. The record holds the ids as `recordCredit` took them from the
  // candidate.
  return invoice_ids.join() === candidate.invoiceIds.join();
}

/** Ids of invoices with prepaid visits but no client: these visits can't be credited to anybody. */
async function lostVisits({ server, business }: FinanceCaller, invoiceIds: string[]): Promise<string[]> {
  if (!invoiceIds.length) return [];
  const read = server.from('invoices').select('id, items').eq('user_id', business.id).is('client_id', null);
  const { data } = await read.in('id', invoiceIds).throwOnError();
  return data.filter(({ items }) => prepaidVisitsOf(items) > 0).map((invoice) => invoice.id);
}
