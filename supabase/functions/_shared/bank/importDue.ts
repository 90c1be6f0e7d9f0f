import type { PaymentContext } from '../cards/processor.ts';
import { matchLines } from './feedMatch.ts';
import { fetchBankContext, endOfNight, importLines, refreshAccounts } from './importBanks.ts';
import { type BankCountry, bankServiceFor } from './importService.ts';

export interface BankHolder {
  user_id: string;
  holder_ref: string;
  country: BankCountry;
}

/** Imports a business's bank lines in the background. Sure matches pay their invoices. */
export async function importAndSettleLines(
  cards: PaymentContext,
  { user_id, holder_ref, country }: BankHolder,
): Promise<void> {
  const banks = await fetchBankContext(cards, user_id, country);
  await refreshAccounts(banks, bankServiceFor(country, banks), holder_ref);
  await importLines(banks, holder_ref);
  await matchLines({ ...banks, tellAt: endOfNight(banks.owner) }, true);
}

const REPORT_MS = 20_000;

/** Imports what the banks' service has reported as new. Reports on businesses of other regions are ignored. */
export async function importReported(cards: PaymentContext, holder: Partial<BankHolder>): Promise<void> {
  const read = cards.server.from('bank_holders').select().match(holder);
  const { data: known } = await read.maybeSingle().throwOnError();
  if (known) await importAndSettleLines({ ...cards, deadline: AbortSignal.timeout(REPORT_MS) }, known);
}
