import { isDuplicateKey } from '@/core/net';

/**
 * Adds a row whose id its form has made. When the answer to an earlier try got lost, the row is there already, and is
 * changed to what the form says by now.
 */
export async function addOnce(add: () => Promise<unknown>, change: () => Promise<unknown>): Promise<void> {
  try {
    await add();
  } catch (failure) {
    if (!isDuplicateKey(failure)) throw failure;
    await change();
  }
}
