import { getClient } from '@/core/backend/state';
import type { Json } from '@/core/database';
import { isRecord } from '@/core/json';
import { DataError, dataOf } from '@/core/net';
import type { BasLabel } from './labels';

// The figures of the Australian activity statement. The backend computes them all.

const BAS_MS = 20_000;

type BasAmounts = Record<BasLabel, number>;

export interface BasWarning {
  code: string;
  count?: number;
  amount?: number;
  /** The period's last day. */
  ends?: string;
}

/** An invoice, a job that was paid without one, or a refund. Refunds have amounts below 0. */
interface BasSale {
  kind: string;
  date: string;
  /** What happened on `date`, such as "payment". */
  date_source: string;
  reference: string | null;
  client: string | null;
  description: string | null;
  status: string;
  total: number;
  gst: number;
  gst_free: boolean;
  estimated_gst: boolean;
  fee: number;
  id: string;
}

interface BasPurchase {
  date: string;
  vendor: string | null;
  description: string | null;
  category: string | null;
  gst_code: string | null;
  is_capital: boolean;
  amount: number | null;
  gst: number;
  has_receipt: boolean;
  source: string | null;
  id: string;
}

export interface BasReport {
  version: 1;
  /** The first and last day. */
  period: { start: string; end: string; basis: string };
  business: { name: string | null; abn: string | null; registered: boolean };
  labels: BasAmounts;
  /** In whole dollars, as the form wants them. */
  labels_whole: BasAmounts;
  /** Null unless the period is marked as lodged. */
  lodgement: { id: string; lodged_at: string; lodged_by_kind: string; note: string | null } | null;
  /** How the figures changed since the lodgement. */
  since_lodgement: Partial<BasAmounts> | null;
  components: {
    invoice_count: number;
    cash_job_count: number;
    refund_count: number;
    purchases_count: number;
    /** The figures don't claim the tax in these fees. */
    processing_fees: number;
  };
  warnings: BasWarning[];
  sales: BasSale[];
  purchases: BasPurchase[];
}

/** Its message is what the backend said, or "bas_unavailable". */
export class BasUnavailableError extends Error {
  override name = 'BasUnavailableError';

  constructor(message?: string) {
    super(message || 'bas_unavailable');
  }
}

/** `basis` defaults to that of the period's lodgement, or else to the business's own. */
export async function loadBasReport(
  businessId: string,
  start: string,
  end: string,
  basis: string | null = null,
): Promise<BasReport> {
  const period = { p_business: businessId, p_start: start, p_end: end, p_basis: basis };
  const answer = await answerOf(getClient().rpc('bas_report', period));
  if (!isReport(answer)) throw new BasUnavailableError();
  return answer;
}

const isReport = (answer: Json): answer is Json & BasReport =>
  isRecord(answer) && answer.version === 1 && isRecord(answer.labels) && Array.isArray(answer.warnings);

/** Marks the period as lodged. The backend stores its current figures. */
export async function markBasLodged(
  businessId: string,
  start: string,
  end: string,
  basis: string,
  note: string | null = null,
): Promise<void> {
  const period = { p_business: businessId, p_start: start, p_end: end, p_basis: basis };
  await answerOf(getClient().rpc('bas_mark_lodged', { ...period, p_note: note }));
}

export async function unlodgeBas(businessId: string, lodgementId: string): Promise<void> {
  await answerOf(getClient().rpc('bas_unlodge', { p_business: businessId, p_lodgement: lodgementId }));
}

async function answerOf<Answer>(call: Parameters<typeof dataOf<Answer>>[0]): Promise<Answer> {
  try {
    return await dataOf(call, BAS_MS);
  } catch (failure) {
    // Without a code, the message isn't the backend's.
    if (failure instanceof DataError) throw new BasUnavailableError(failure.code && failure.message);
    throw failure;
  }
}
