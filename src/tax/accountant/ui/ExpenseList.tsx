/*
 * Lists the expenses of the loaded report and opens their receipts. Expenses become rows of an
 * `EntryTable`, with a button where a receipt is stored. A press fetches the receipt and puts it
 * into the state, from which the viewer takes its image or text; closing the viewer empties the
 * state again.
 */
import { useState } from 'react';
import { IconButton } from '@/app/ui/IconButton';
import { useOneAtATime } from '@/app/ui/useOneAtATime';
import { toastError } from '@/core/dialogs';
import { amountWithCents, readStoredAmount } from '@/core/money';
import { categoryLabel } from '../../expenseCategories';
import { type OpenedReceipt, openReceipt } from '@/core/receipts';
import { ReceiptViewer } from '@/app/ReceiptViewer';
import { mediumDay } from '@/i18n/dates';
import { getDateLocale } from '@/i18n/locale';
import { t } from '@/i18n/messages';
import { getCurrencySymbol } from '@/i18n/tax';
import type { LoadedReport } from '../../report/useTaxReport';
import { type Books, fetchReceiptUrl } from '../booksData';
import { EntryTable } from './EntryTable';

interface Props {
  loaded: LoadedReport;
  books: Books;
  session: string;
}

export function ExpenseList({ loaded: { profile, report }, books, session }: Props) {
  const [receipt, setReceipt] = useState<OpenedReceipt>();
  const open = useOneAtATime(async (expense: string, path: string) => {
    // The link is requested at the press and not with the list, because it is valid for just a few
    // minutes. The request names the expense, not the path.
    const opened = await openReceipt(path, () => fetchReceiptUrl(books, expense, session));
    // An empty result means failure and leaves the viewer as it was. The viewer appears for the
    // kinds 'image' and 'text' only.
    if (opened) setReceipt(opened);
    else toastError(t('expenses.openReceiptFailed'));
  });

  const locale = getDateLocale(profile.country);
  const symbol = getCurrencySymbol(profile.country);
  // Sorts a copy, because `sort` would reorder the array inside the report, which the other tabs
  // share. The days compare as text: '2025-08-31' comes before '2025-07-15'.
  const newestFirst = [...report.expenses].sort((a, b) => b.date_incurred.localeCompare(a.date_incurred));
  // The details follow the order of the three middle headings. A missing vendor becomes an empty
  // text, so that the category and the date keep their columns.
  return (
    <>
      <EntryTable
        headings={[
          t('books.expense'),
          t('books.vendor'),
          t('books.category'),
          t('books.date'),
          t('books.amount'),
        ]}
        emptyText={t('books.noExpenses')}
        rows={newestFirst.map(
          ({ id, description, vendor, category, date_incurred, amount, receipt_url }) => ({
            id,
            title: description || t('expenses.untitled'),
            details: [vendor ?? '', categoryLabel(category), mediumDay(date_incurred, locale)],
            amount: amountWithCents(readStoredAmount(amount), symbol),
            aside: receipt_url ? (
              <IconButton
                icon="document-text-outline"
                label={t('phaseB1.viewReceipt')}
                onPress={() => void open(id, receipt_url)}
              />
            ) : null,
          }),
        )}
      />
      <ReceiptViewer
        visible={receipt?.kind === 'image' || receipt?.kind === 'text'}
        imageUrl={receipt?.kind === 'image' ? receipt.link : null}
        text={receipt?.kind === 'text' ? receipt.text : null}
        onClose={() => setReceipt(undefined)}
      />
    </>
  );
}
