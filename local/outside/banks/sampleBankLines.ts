import type { RegionSetup } from '../../region.ts';
import { bankDay, type NewLine } from './newLines.ts';

interface Owed {
  number: number | null;
  cents: number;
  client: string;
}

/** A bank's history in which some of the business's clients have paid. */
export async function sampleBankLines(
  { db, region }: Pick<RegionSetup, 'db' | 'region'>,
  holder: string,
): Promise<NewLine[]> {
  const { rows: owed } = await db.query<Owed>(
    `select i.invoice_number as number, (private.amount_of(i) * 100)::int as cents, upper(c.name) as client
      from invoices i join clients c on c.id = i.client_id join bank_holders h on h.user_id = i.user_id
      where h.holder_ref = $1 and i.type = 'invoice' and i.status = 'sent' and i.total_amount > 20
      order by i.created_at, i.id limit 4`,
    [holder],
  );
  const payments: ((invoice: Owed) => NewLine)[] = [
    ({ client, number, cents }) => ({ description: `PAYMENT ${client} INV${number}`, cents }),
    ({ client, cents }) => ({ description: `PAYMENT ${client.split(' ')[0]}`, cents }),
    ({ client, cents }) => ({ description: `PAYMENT ${client}`, cents: cents - 500 }),
    ({ client, number, cents }) => ({
      description: `PAYMENT ${client} INV ${number}`,
      cents,
      day: bankDay(region, 1),
    }),
  ];
  return [
    { description: 'STRIPE PAYOUT', cents: 48_000 },
    { description: 'GREEN HARDWARE 3017', cents: -5400, day: bankDay(region, 3) },
    ...owed.map((invoice, i) => payments[i]!(invoice)),
  ];
}
