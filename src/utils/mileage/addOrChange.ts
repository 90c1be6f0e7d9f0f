import { isDuplicateKey } from '@/core/net';

/** Adds a row whose id the form has generated. If an earlier try has already added the row, `change` updates it. */
export async function addOrChange(
  add: () => Promise<unknown>,
  change: () => Promise<unknown>,
): Promise<void> {
  try {
    await add();
  } catch (failure) {
    if (!isDuplicateKey(failure)) throw failure;
    await change();
  }
}
