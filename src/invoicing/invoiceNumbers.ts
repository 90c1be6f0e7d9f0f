import { getClient } from '@/core/backend/state';
import { dataOf, generateLocalUuid, isDuplicateKey } from '@/core/net';

// A business's invoices and quotes share one sequence of numbers.

const FIRST_NUMBER = 1000;
/** Numbers from here on are ignored: they didn't come from counting, and the column has little room above them. */
const NUMBER_LIMIT = 2_000_000_000;
const TRIES = 5;

/** Read, not reserved: `withInvoiceNumber` copes with another phone that takes it first. */
export async function getNextInvoiceNumber(businessId: string): Promise<number> {
  const highest = await dataOf(
    getClient()
      .from('invoices')
      .select('invoice_number')
      .eq('user_id', businessId)
      .lt('invoice_number', NUMBER_LIMIT)
      .order('invoice_number', { ascending: false })
      .limit(1)
      .maybeSingle(),
  );
  return highest?.invoice_number ? highest.invoice_number + 1 : FIRST_NUMBER;
}

/** Saves a document under the next number, and under the one after it when that was taken meanwhile. */
export async function withInvoiceNumber<T>(
  businessId: string,
  save: (invoiceNumber: number) => Promise<T>,
): Promise<T> {
  for (let attempt = 1; ; attempt++) {
    try {
      return await save(await getNextInvoiceNumber(businessId));
    } catch (failure) {
      if (attempt === TRIES || !isNumberTaken(failure)) throw failure;
    }
  }
}

const isNumberTaken = (failure: unknown): boolean =>
  isDuplicateKey(failure) && failure.message.includes('invoice_number');

/** Anybody with this token can open the client's document. */
export const makeShareToken = (): string => generateLocalUuid().replaceAll('-', '');
