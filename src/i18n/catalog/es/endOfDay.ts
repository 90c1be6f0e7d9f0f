import type { endOfDay as english } from '../en/endOfDay';
import type { Translation } from '../translation';

export const endOfDay: Translation<typeof english> = {
  chase: 'Recordar',
  nextRun: 'Próxima ruta',
  nextRunJobs: {
    one: '{day} · {count} trabajo',
    other: '{day} · {count} trabajos',
  },
  notify: 'Avisar',
  notMarkedDone: {
    one: '{count} trabajo sin marcar listo',
    other: '{count} trabajos sin marcar listos',
  },
  notMarkedDoneSub: 'De los últimos 7 días',
  overdue: {
    one: '{count} factura vencida · {amount}',
    other: '{count} facturas vencidas · {amount}',
  },
  overdueSub: 'Envía un recordatorio, marca como pagado o anula en Facturas e impuestos',
  pendingReviewHint:
    'Revisa cada trabajo. Márcalo listo solo si lo terminaste. Toca el trabajo para más opciones.',
  reviewSend: 'Revisar y enviar',
  toInvoice: {
    one: '{count} trabajo por facturar · {amount}',
    other: '{count} trabajos por facturar · {amount}',
  },
  toInvoiceOlder: {
    one: '{count} de estos es de un día anterior',
    other: '{count} de estos son de días anteriores',
  },
  toSortOut: 'Por resolver',
};
