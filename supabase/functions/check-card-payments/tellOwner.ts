import type { CardPayment } from '../_shared/cards/payments.ts';
import type { Cards } from '../_shared/cards/processor.ts';
import { amountText, invoiceTitle } from '../_shared/cards/terms.ts';
import { sendMail } from '../_shared/mail/service.ts';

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
export async function tellOwner({ server, env }: Cards, payment: CardPayment): Promise<void> {
  const [{ data: owner }, { data: invoice }, account] = await Promise.all([
    server.from('profiles').select('country, language').eq('id', payment.user_id).single().throwOnError(),
    server.from('invoices').select('invoice_number').eq('id', payment.invoice_id).single().throwOnError(),
    server.auth.admin.getUserById(payment.user_id),
  ]);
  if (account.error) throw account.error;
  const words = WORDS[owner.language === 'es' ? 'es' : 'en'](
    amountText(payment.amount_cents, owner),
    invoiceTitle(invoice),
  );
  const mail = { senderName: 'Tavrel', to: account.data.user.email ?? '', ...words };
  const { fate } = await sendMail(env, mail, `unmatched-payment/${payment.id}`);
  if (fate !== 'sent') throw new Error(`The mail to the owner is not confirmed: ${fate}`);
  await server
    .from('card_payments')
    .update({ owner_told_at: new Date() })
    .eq('id', payment.id)
    .throwOnError();
}
