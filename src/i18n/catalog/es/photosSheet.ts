import type { photosSheet as english } from '../en/photosSheet';
import type { Translation } from '../translation';

export const photosSheet: Translation<typeof english> = {
  blockedByLimit: {
    one: '{count} foto en espera: una factura muestra {limit} como máximo.',
    other: '{count} fotos en espera: una factura muestra {limit} como máximo.',
  },
  invoiceNoneShared: {
    one: '{count} foto en esta factura, oculta para tu cliente',
    other: '{count} fotos en esta factura, todas ocultas para tu cliente',
  },
  jobAdded: 'Foto agregada al trabajo.',
  jobNoneYet: 'Aún no hay fotos en este trabajo.',
  jobSubtitle: 'Tú eliges cuáles ve tu cliente en la factura.',
  jobTitle: 'Fotos',
  jobWillShow: {
    one: '{count} foto se verá en la factura de este trabajo{cappedNote}',
    other: '{count} fotos se verán en la factura de este trabajo{cappedNote}',
  },
};
