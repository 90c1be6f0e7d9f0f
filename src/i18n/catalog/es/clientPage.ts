import type { clientPage as english } from '../en/clientPage';
import type { Translation } from '../translation';

export const clientPage: Translation<typeof english> = {
  accept: 'Aceptar',
  acceptUnconfirmed: 'No pudimos confirmar tu aceptación. Revisa tu conexión e inténtalo de nuevo.',
  download: 'Descargar PDF',
  loadFailed: 'No se pudo cargar esta página. Revisa tu conexión e inténtalo de nuevo.',
  notFoundHint: 'Comprueba que tienes el enlace completo o pide al negocio que lo envíe de nuevo.',
  notFoundTitle: 'Este enlace no es válido',
  payFailed: 'No se pudo abrir la página de pago. Inténtalo de nuevo en un momento.',
  payNow: 'Pagar ahora',
  photo: 'Foto {number}',
  photos: 'Fotos',
  quoteChanged: 'Esta cotización acaba de cambiar. Léela de nuevo antes de aceptarla.',
  refreshFailed: 'Puede que esta página no esté al día. Recárgala para ver lo más reciente.',
};
