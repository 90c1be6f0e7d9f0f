import type { CardPayment } from '../_shared/cards/payments.ts';
import type { Cards } from '../_shared/cards/processor.ts';
import { amountText, invoiceTitle } from '../_shared/cards/terms.ts';
import { mailOwner } from '../_shared/mail/ownerMail.ts';

const WORDS = {
  en: (amount: string, invoice: string) => ({
    subject: `Check a payment of ${amount}`,
    text: `Your client paid ${amount} online for ${invoice}, which had just been changed, voided or paid. The money is on its way to you, but the invoice was not marked paid by it. Settle any difference with your client and mark the invoice paid, or contact Tavrel support to have the payment refunded.`,
  }),
  es: (amount: string, invoice: string) => ({
    subject: `Revisa un pago de ${amount}`,
    text: `Tu cliente pagó ${amount} en línea por ${invoice}, que se acababa de cambiar, anular o pagar. El dinero va en camino, pero este pago no marcó la factura como pagada. Resuelve la diferencia con tu cliente y marca la factura como pagada, o pide al soporte de Tavrel que reembolse el pago.`,
  }),
};

/** E-mails the owner about money that arrived for an invoice that no longer asked for it. */
export async function tellOwner(cards: Cards, payment: CardPayment): Promise<void> {
  const { server } = cards;
  const invoice = server.from('invoices').select('invoice_number').eq('id', payment.invoice_id).single();
  const title = invoiceTitle((await invoice.throwOnError()).data);
  await mailOwner(cards, payment.user_id, `unmatched-payment/${payment.id}`, (owner) =>
    WORDS[owner.language](amountText(payment.amount_cents, owner), title),
  );
  await server
    .from('card_payments')
    .update({ owner_told_at: new Date() })
    .eq('id', payment.id)
    .throwOnError();
}
