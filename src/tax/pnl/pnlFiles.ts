import { twoDecimals } from '@/core/money';
import { asFileName, shareCsv } from '@/core/shareCsv';
import { textCell } from '@/core/spreadsheet';
import { t } from '@/i18n/messages';
import { sharePdf } from '@/platform/print';
import type { ProfitAndLoss } from '../types';
import { formatPnlMoney, type PnlExportContext, pnlNotes, pnlRows } from './statement';

// The statement of profit and loss as files for the accountant. An incomplete statement throws "pnl_incomplete" before
// anything is written.

/** Amounts stand in the second column, their parts in the third and the profit in the fourth. */
export function buildPnlCsv(pnl: ProfitAndLoss, context: PnlExportContext): string {
  requireComplete(pnl);
  const textLine = (text: string) => `${textCell(text)},,`;
  const rows = pnlRows(pnl, context.taxLabel).map(({ label, amount, detail, total }) => {
    const figure = twoDecimals(amount);
    if (total) return `\n${textCell(label)},,,${figure}\n`;
    return detail ? `${textCell(label)},,${figure}` : `${textCell(label)},${figure},`;
  });
  const lines = [
    textLine(t('pnl.pdfTitle')),
    ...(context.businessName ? [textLine(context.businessName)] : []),
    textLine(t('pnl.period', { period: context.periodLabel })),
    '',
    t('pnl.csvHeader'),
    ...rows,
    ...pnlNotes(pnl, context).map(textLine),
  ];
  return `${lines.join('\n')}\n`;
}

export function buildPnlHtml(pnl: ProfitAndLoss, context: PnlExportContext): string {
  requireComplete(pnl);
  const rows = pnlRows(pnl, context.taxLabel).map(({ label, amount, detail, total }) => {
    const kind = total ? 'total' : detail ? 'detail' : '';
    const figure = formatPnlMoney(amount, context);
    return `<tr class="${kind}"><td>${escaped(label)}</td><td class="amt">${escaped(figure)}</td></tr>`;
  });
  const notes = pnlNotes(pnl, context).map((note) => `<p>${escaped(note)}</p>`);
  const title = escaped(t('pnl.pdfTitle'));
  const period = escaped(t('pnl.period', { period: context.periodLabel }));
  const business = context.businessName ? `${escaped(context.businessName)}<br>` : '';
  const created = escaped(t('pnl.generated', { date: context.createdOn }));
  return `<!DOCTYPE html>
<html>
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${title}</title>
<style>${STYLE}</style>
</head>
<body>
<h1>${title}</h1>
<div class="sub">${business}${period}<br>${created}</div>
<table>
${rows.join('\n')}
</table>
<div class="notes">
${notes.join('\n')}
</div>
</body>
</html>
`;
}

const STYLE = `
body { margin: 32px; font: 13px system-ui, -apple-system, Roboto, sans-serif; color: #111; }
h1 { margin: 0 0 4px; font-size: 22px; }
.sub { margin-bottom: 20px; color: #555; }
table { width: 100%; border-collapse: collapse; }
td { padding: 8px 4px; border-bottom: 1px solid #e5e5e5; }
.amt { text-align: right; white-space: nowrap; font-variant-numeric: tabular-nums; }
.detail td { font-size: 12px; color: #555; }
.detail td:first-child { padding-left: 20px; }
.total td { border-top: 2px solid #111; border-bottom: 0; font-size: 15px; font-weight: bold; }
.notes { margin-top: 20px; font-size: 11px; color: #555; }
.notes p { margin: 4px 0; }
`;

const escaped = (text: string): string =>
  text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;').replaceAll('"', '&quot;');

function requireComplete({ complete }: ProfitAndLoss): void {
  if (!complete) throw new Error('pnl_incomplete');
}

const fileStem = ({ businessName, startKey, endKey }: PnlExportContext): string =>
  `Tavrel_PnL_${businessName ? `${asFileName(businessName)}_` : ''}${startKey || 'all'}_to_${endKey || 'time'}`;

/** Throws "share_unavailable" where files can't be shared. */
export async function sharePnlCsv(pnl: ProfitAndLoss, context: PnlExportContext): Promise<void> {
  const outcome = await shareCsv(`${fileStem(context)}.csv`, buildPnlCsv(pnl, context));
  if (outcome === 'unavailable') throw new Error('share_unavailable');
}

/** Throws "pdf_unavailable" where the app can't print, and "share_unavailable" where it can't share files. */
export async function sharePnlPdf(pnl: ProfitAndLoss, context: PnlExportContext): Promise<void> {
  const outcome = await sharePdf(`${fileStem(context)}.pdf`, buildPnlHtml(pnl, context));
  if (outcome === 'unprintable') throw new Error('pdf_unavailable');
  if (outcome === 'unavailable') throw new Error('share_unavailable');
}
