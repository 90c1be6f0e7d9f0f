import type { push as english } from '../en/push';
import type { Translation } from '../translation';

export const push: Translation<typeof english> = {
  autopayEnded:
    'El cliente canceló la autorización en su banco. Envíale un nuevo enlace de AutoPay para volver a cobrarle.',
  autopayEndedTitle: 'Terminó el AutoPay de {client}',
  autopayStopped: 'El cliente lo detuvo en su página. Puede volver a activarlo allí.',
  briefing: {
    one: '{count} trabajo hoy, por {amount}.',
    other: '{count} trabajos hoy, por {amount}.',
  },
  contractCancelled: '{client} canceló su contrato',
  frequencyChanged: 'Algunos de tus trabajos recurrentes cambiaron de frecuencia. Revisa tus próximos días.',
  jobLine: '{client} — {service}, {date}',
  jobRemovedTitle: 'Se quitó un trabajo de tu ruta',
  matchedToInvoice: 'Emparejado con la factura #{number}',
  newJobTitle: 'Nuevo trabajo',
  pictureReply: 'Envió una foto, que no se puede mostrar aquí.',
  quoteAccepted: '{client} aceptó tu cotización',
  supportReply: 'Nuestro equipo de soporte respondió',
  unpaid: {
    one: 'La factura #{number} de {client} sigue sin pagarse.',
    other: '{count} facturas siguen sin pagarse.',
  },
  unpaidTitle: 'Hora de hacer seguimiento',
  unsentBill: {
    one: 'La factura #{number} de la temporada de {client} no se pudo enviar automáticamente. Ábrela para enviarla o compartirla.',
    other:
      'Estas facturas de temporadas no se pudieron enviar automáticamente. Abre cada una para enviarla o compartirla.\n{bills}',
  },
  unsentBillTitle: {
    one: 'Envíale a {client} su factura',
    other: 'Envíales su factura a {count} clientes',
  },
  visitGone:
    'La visita de {client} del {date} no encaja en la nueva frecuencia. Tenía detalles propios: {own}',
  visitGoneTitle: 'Se quitó una visita',
};
