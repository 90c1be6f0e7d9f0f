import type { phase10 as english } from '../en/needsAttention';
import type { Translation } from '../translation';

export const phase10: Translation<typeof english> = {
  appearance: 'Apariencia',
  bank: {
    one: '{count} pago bancario por revisar',
    other: '{count} pagos bancarios por revisar',
  },
  bankBroken: 'Revisa tu conexión bancaria',
  bankUnavailable: 'No se pudieron revisar los pagos del banco. Abre Pagos para reintentar.',
  bounced: {
    one: '{count} correo de factura no llegó',
    other: '{count} correos de facturas no llegaron',
  },
  dark: 'Oscuro',
  declined: {
    one: '{count} pago rechazado',
    other: '{count} pagos rechazados',
  },
  emailUnavailable: 'No se pudo revisar si llegaron los correos de facturas. Abre Facturas para reintentar.',
  light: 'Claro',
  ninePlus: '9+',
  ninetyNinePlus: '99+',
  notDone: {
    one: '{count} trabajo por terminar',
    other: '{count} trabajos por terminar',
  },
  noticeBounced: {
    one: '{count} aviso de visita no llegó',
    other: '{count} avisos de visitas no llegaron',
  },
  offlineNotes: {
    one: '{count} nota sin conexión por pasar a trabajo',
    other: '{count} notas sin conexión por pasar a trabajos',
  },
  owed: {
    one: '{count} factura por cobrar',
    other: '{count} facturas por cobrar',
  },
  quotes: {
    one: '{count} cotización aceptada por agendar',
    other: '{count} cotizaciones aceptadas por agendar',
  },
  seasonal: {
    one: '{count} plan de temporada por atender',
    other: '{count} planes de temporada por atender',
  },
  setup: 'Termina de configurar los pagos',
  system: 'Como el teléfono',
  toInvoice: {
    one: '{count} trabajo por facturar',
    other: '{count} trabajos por facturar',
  },
};
