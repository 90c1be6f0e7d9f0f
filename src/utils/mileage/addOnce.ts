import { isDuplicateKey } from '@/core/net';

/**
 * Adds a row whose id the form has generated. If an earlier try has added it, and only the answer got lost, `change`
 * updates it to what the form says now.
 */
export async function addOnce(add: () => Promise<unknown>, change: () => Promise<unknown>): Promise<void> {
  try {
    await add();
  } catch (failure) {
    if (!isDuplicateKey(failure)) throw failure;
    await change();
  }
}
