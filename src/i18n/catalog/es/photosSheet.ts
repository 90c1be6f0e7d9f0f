import type { photosSheet as english } from '../en/photosSheet';
import type { Translation } from '../translation';

export const photosSheet: Translation<typeof english> = {
  blockedByLimit: {
    one: '{count} foto en espera: una factura muestra {limit} como máximo.',
    other: '{count} fotos en espera: una factura muestra {limit} como máximo.',
  },
  invoiceNoneShared: {
    one: '{count} foto en los trabajos de esta factura, que no se ve en ella',
    other: '{count} fotos en los trabajos de esta factura, ninguna se ve en ella',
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
