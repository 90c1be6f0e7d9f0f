import { getClient } from '@/core/backend/state';
import { dataOf, generateLocalUuid, isDuplicateKey } from '@/core/net';

// A business's invoices and quotes share one sequence of numbers.

const FIRST_NUMBER = 1000;
/** Numbers from here on are ignored: no business counts that far, and the column can't hold many more. */
const NUMBER_LIMIT = 2_000_000_000;
const TRIES = 5;

/** Doesn't reserve the number. If another phone takes it first, `withInvoiceNumber` tries again. */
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

/** Saves a document under the next number. Tries again if another phone has taken that number meanwhile. */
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
