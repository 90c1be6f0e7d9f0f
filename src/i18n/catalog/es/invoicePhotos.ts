import type { invoicePhotos as english } from '../en/invoicePhotos';
import type { Translation } from '../translation';

export const invoicePhotos: Translation<typeof english> = {
  added: 'Agregada. Tu cliente la verá la próxima vez que abra la factura.',
  atLimit: 'Una factura muestra {limit} fotos como máximo. Quita una para agregar otra.',
  limitReachedKept:
    'Esta factura ya muestra {limit} fotos, así que esta queda en tu teléfono sin compartir. Oculta una y toca Reintentar.',
  loadFailed: 'Las fotos no cargaron — puede que sigan en esta factura.',
  noneYet: 'Aún no hay fotos en esta factura.',
  queuedOffline: 'Guardada en tu teléfono — se subirá cuando vuelva la conexión.',
  sheetSubtitle: 'Aparecen en la factura que tu cliente ya tiene — no se reenvía nada.',
  sheetTitle: 'Agregar fotos',
  uploadFailed: 'Esa foto no se guardó. Revisa tu conexión y vuelve a intentarlo.',
  waitingToUpload: {
    one: '{count} foto por subir',
    other: '{count} fotos por subir',
  },
};
