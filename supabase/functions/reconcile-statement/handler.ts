import { z } from 'zod';
import { bodyOf, type Handler, isRefusal, Refusal } from '../_shared/answer.ts';
import type { DirectionQuestion, StatementReading } from '../_shared/bank/types.ts';
import { currencyOf } from '../_shared/cards/terms.ts';
import { limit } from '../_shared/limits.ts';
import { type FinanceCaller, financeCallerOf } from '../_shared/statements/financeCaller.ts';
import { type CreditsRead, creditsOfCsv } from './csvCredits.ts';
import { creditsOfFile } from './fileCredits.ts';
import { matchCredits } from './matchCredits.ts';
import { propose } from './propose.ts';

/** Fits a PDF or photo of 10 MB in base64. */
const MOST_BYTES = 14 * 1024 * 1024;
const MOST_CSV_CHARACTERS = 1_000_000;
const MOST_CREDITS = 250;
const UPLOADS_AN_HOUR = 20;
const UPLOADS_A_DAY = 60;
/** Older apps send a lower one, and would not understand the answer. */
const FLOW_VERSION = 2;

const Upload = z.object({
  fileBase64: z.string().optional(),
  csvText: z.string().optional(),
  flowVersion: z.number().default(FLOW_VERSION),
  currency: z.string().default(''),
  creditDirection: z.enum(['positive', 'negative']).optional(),
});

/** Reads a statement or a remittance advice, and proposes what each deposit in it paid. The file isn't stored. */
export const handler: Handler = async (request, env) => {
  const bookkeeper = await financeCallerOf(request, env);
  const upload = await bodyOf(request, Upload, MOST_BYTES).catch((error: unknown) => {
    throw isRefusal(error, 'too_large') ? new Refusal('reconcile_file_too_large') : error;
  });
  if (upload.flowVersion < FLOW_VERSION) throw new Refusal('reconcile_update_required');
  const currency = currencyOf(bookkeeper.business).toUpperCase();
  if (upload.currency && upload.currency !== currency) throw new Refusal('reconcile_currency_mismatch');
  await limitUploads(bookkeeper);

  const read = await readUpload(bookkeeper, upload);
  if ('needsDirection' in read) return Response.json({ success: true, ...read });
  const { credits, ignored, fileRead } = read;
  if (credits.length > MOST_CREDITS) throw new Refusal('reconcile_too_many_credits');
  const match = await matchCredits(bookkeeper, credits, !fileRead || fileRead.check === 'verified');
  const answer: StatementReading = {
    ...(fileRead && { fileRead }),
    ...(await propose(bookkeeper, match)),
    ignored,
    stripePayouts: match.payouts,
    truncated: false,
  };
  return Response.json({ success: true, ...answer });
};

async function limitUploads({ server, business }: FinanceCaller): Promise<void> {
  const uploads = { subject: business.id, code: 'reconcile_rate_limited' };
  await limit(server, { ...uploads, kind: 'statement_hour', most: UPLOADS_AN_HOUR, minutes: 60 });
  await limit(server, { ...uploads, kind: 'statement_day', most: UPLOADS_A_DAY, minutes: 24 * 60 });
}

async function readUpload(
  bookkeeper: FinanceCaller,
  { fileBase64, csvText, creditDirection }: z.output<typeof Upload>,
): Promise<CreditsRead | DirectionQuestion> {
  if ((fileBase64 === undefined) === (csvText === undefined)) throw new Refusal('invalid_request');
  if (fileBase64 !== undefined) return creditsOfFile(bookkeeper, fileBase64);
  if (csvText!.length > MOST_CSV_CHARACTERS) throw new Refusal('reconcile_file_too_large');
  return creditsOfCsv(bookkeeper, csvText!, creditDirection);
}
