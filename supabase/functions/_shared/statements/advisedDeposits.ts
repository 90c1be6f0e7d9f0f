interface RecordedCredit {
  amount_cents: number;
  credited_on: string;
  is_advised: boolean;
}

/** A remittance advice lists invoices one by one, but the bank shows a single deposit for all of a day. */
export const advisedDeposits = (credits: RecordedCredit[]): { cents: number; date: string }[] =>
  [
    ...Map.groupBy(
      credits.filter(({ is_advised }) => is_advised),
      ({ credited_on }) => credited_on,
    ),
  ].map(([date, advised]) => ({
    date,
    cents: advised.reduce((sum, { amount_cents }) => sum + amount_cents, 0),
  }));
