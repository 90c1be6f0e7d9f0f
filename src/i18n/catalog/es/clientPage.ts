import type { clientPage as english } from '../en/clientPage';
import type { Translation } from '../translation';

export const clientPage: Translation<typeof english> = {
  accept: 'Aceptar',
  acceptUnconfirmed: 'No pudimos confirmar tu aceptación. Revisa tu conexión e inténtalo de nuevo.',
  autopayLinkClosed:
    'Este enlace de AutoPay ya se usó o ha caducado. Si AutoPay todavía no está configurado, pide al negocio un enlace nuevo.',
  autopaySaved: 'Gracias. Tus datos de AutoPay están guardados y puedes cerrar esta página.',
  autopayUnavailable:
    'No se puede configurar AutoPay en este momento. Inténtalo más tarde o pregunta al negocio.',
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
