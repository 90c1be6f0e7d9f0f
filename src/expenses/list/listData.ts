import { getClient } from '@/core/backend/state';
import { compareTexts } from '@/core/compareTexts';
import { dataOf } from '@/core/net';
import { readAllPages } from '@/core/readAllPages';
import type { Expense } from '../types';

const CALL_MS = 8000;

export const fetchExpenses = (businessId: string): Promise<Expense[]> =>
  readAllPages(
    () =>
      getClient()
        .from('expenses')
        .select('*')
        .eq('user_id', businessId)
        .order('date_incurred', { ascending: false })
        .order('created_at', { ascending: false })
        .order('id'),
    {
      ms: CALL_MS,
      compare: (a, b) =>
        compareTexts(b.date_incurred, a.date_incurred) || compareTexts(b.created_at, a.created_at),
    },
  );

export async function deleteExpense(id: string, businessId: string): Promise<void> {
  await dataOf(getClient().from('expenses').delete().eq('id', id).eq('user_id', businessId), CALL_MS);
}
