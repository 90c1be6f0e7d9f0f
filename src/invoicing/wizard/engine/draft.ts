import { inEveryLanguage } from '@/i18n/messages';
import { isInvoiced } from '@/jobs/toInvoice';
import { choicesOf } from '../../../../supabase/functions/_shared/invoices/choices';
import { itemsToSend } from '../../../../supabase/functions/_shared/invoices/invoiceItems';
import { safeFloat } from '../../financials';
import { type InvoiceItem, invoiceItemsToLineItems, linesToInvoiceItems } from '../../lines/invoiceLines';
import { jobToLineItems } from '../../lines/jobLines';
import { isMeaningful, type LineItem, newBlankLine } from '../../lines/lineItems';
import { canReviewLines, quoteWizardEntry, shouldOpenOnReview, type WizardMode } from '../entry';
import { isStandaloneInvoice } from '../../send/standaloneInvoice';
import { billsJob } from './append';
import type { WizardRows } from './loadWizard';
import type { WizardJob, WizardProfile, WizardStep } from './types';

/** The lines, and the choices that decide the total. */
export interface Draft {
  lines: LineItem[];
  prepaidVisits: number;
  isTaxInclusive: boolean;
  gstFree: boolean;
  passFeesOverride: boolean | null;
}

export const EMPTY_DRAFT: Draft = {
  lines: [],
  prepaidVisits: 0,
  isTaxInclusive: true,
  gstFree: false,
  passFeesOverride: null,
};

export interface OpenedDocument {
  record: WizardJob;
  profile: WizardProfile;
  mode: WizardMode;
  isQuote: boolean;
  startQuoteAtReview: boolean;
}

export interface Start {
  mode: WizardMode;
  draft: Draft;
  /** The lines before the user's edits. */
  storedLines: LineItem[];
  /** The note to the client before the user's edits. */
  storedNote: string;
  step: WizardStep;
  isQuoteRow: boolean;
  /** Once the lines are complete, the wizard moves on to the review by itself. */
  advancesItself: boolean;
}

export function wizardStartOf(rows: WizardRows, opening: OpenedDocument): Start {
  const { job, saved } = rows;
  const { record, profile, isQuote } = opening;
  const isAppend = !!rows.appendTarget;
  const isQuoteRow = isQuote || saved?.type === 'quote';
  // The screen that opened the wizard may not know of the last sending.
  const wasSent = !!saved?.last_sent_at && !isAppend && !isQuoteRow;
  const mode = opening.mode === 'send' && wasSent ? 'resend' : opening.mode;
  const visitMatchConfirmed = !!record._visitMatchConfirmed;

  const storedLines = storedLinesOf(rows, mode);
  const lines = (!saved || visitMatchConfirmed ? record._preservedLines : null) ?? storedLines;
  // A resent or extended invoice stays taxed, even if its client has become tax-free since.
  const staysAsSent = !!saved && (mode === 'resend' || isAppend);
  const { passFees, ...choices } = choicesOf(saved, staysAsSent ? null : job.clients, profile.country, job);
  const draft = { lines, prepaidVisits: 0, passFeesOverride: passFees, ...choices };

  const advancesItself = mode === 'send' && !isAppend && !isQuoteRow;
  const opensOnReview =
    (advancesItself && canReviewLines(lines, false)) ||
    shouldOpenOnReview({
      mode,
      hasInvoice: !!saved,
      jobStatus: job.status,
      isAppend,
      visitMatchConfirmed,
      lines,
    });
  const step =
    quoteWizardEntry(isQuote, opening.startQuoteAtReview) ?? (opensOnReview ? 'review' : 'lineItems');
  return {
    mode,
    draft,
    storedLines,
    storedNote: storedNoteOf(rows, isQuoteRow),
    step,
    isQuoteRow,
    advancesItself,
  };
}

/**
 * The saved note, or for a new invoice the service's description and the visit's notes. Those of a follow-up visit are
 * added. A visit's notes may have remarks for the crew, so the user must see them before sending.
 */
function storedNoteOf({ job, saved, appendTarget }: WizardRows, isQuoteRow: boolean): string {
  if (isQuoteRow) return saved?.invoice_note ?? '';
  const notes = [
    saved ? saved.invoice_note : workNoteOf(job),
    appendTarget && workNoteOf(appendTarget.followUp),
  ];
  return [...new Set(notes.flatMap((note) => note?.trim() || []))].join('\n\n');
}

/** The service's description and the visit's notes, without the app's own remark about an earlier invoice. */
function workNoteOf({ notes, work_description }: WizardJob): string {
  const remarks = (['quickAdd.extraWorkForInvoice', 'quickAdd.extraWorkForExistingInvoice'] as const).flatMap(
    inEveryLanguage,
  );
  const isRemark = (line: string) => remarks.includes(line.trim().replace(/\d+$/, '{number}'));
  const own = (notes ?? '')
    .split('\n')
    .filter((line) => !isRemark(line))
    .join('\n');
  return !work_description || own.includes(work_description) ? own : `${work_description}\n\n${own}`;
}

function storedLinesOf(
  { job, saved, appendTarget, extraLines = [] }: WizardRows,
  mode: WizardMode,
): LineItem[] {
  const followsVisit = saved && !isStandaloneInvoice(job) && !job.archived && !isInvoiced(job);
  const savedLines = invoiceItemsToLineItems(followsVisit ? itemsToSend(job, saved.items) : saved?.items);
  const ownLines = mode === 'new' ? [newBlankLine(job.clients?.unit_billing)] : jobToLineItems(job);
  const lines = savedLines.length ? savedLines : ownLines;
  return appendTarget && !billsJob(lines, appendTarget.followUp.id) ? [...lines, ...extraLines] : lines;
}

const asText = (lines: readonly LineItem[]): string =>
  JSON.stringify(lines.map(({ description, amount, rate, qty }) => [description, amount, rate, qty ?? null]));

export const linesDiffer = (a: readonly LineItem[], b: readonly LineItem[]): boolean =>
  asText(a) !== asText(b);

/** The items that the draft is saved with. */
export function itemsOf({ lines, prepaidVisits }: Pick<Draft, 'lines' | 'prepaidVisits'>): InvoiceItem[] {
  const items = linesToInvoiceItems(lines.filter(isMeaningful));
  const [first, ...others] = items;
  if (!first || prepaidVisits < 2) return items;
  const perVisit = items.reduce((sum, item) => sum + safeFloat(item.price), 0);
  const more = others.length ? ` +${others.length}` : '';
  return [
    {
      id: first.id,
      description: `${first.description}${more} x ${prepaidVisits} visits (prepaid)`,
      price: String(perVisit * prepaidVisits),
      price_per_visit: perVisit,
      prepaid_visits: prepaidVisits,
      service_type: first.description,
    },
  ];
}
