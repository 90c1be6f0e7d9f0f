import type { bell as english } from '../en/bell';
import type { Translation } from '../translation';

export const bell: Translation<typeof english> = {
  allClear: 'No tienes nada pendiente.',
  needsYou: 'Pendiente',
  noNotes: 'Aún no hay novedades.',
  title: 'Avisos',
  strayPayment:
    'El pago en línea de {client} por {amount} no corresponde a ninguna factura. Acláralo con tu cliente.',
  view: 'Ver',
  visitGone: 'Se quitó la visita de {client} del {date}: {own}',
};
