import type { bell as english } from '../en/bell';
import type { Translation } from '../translation';

export const bell: Translation<typeof english> = {
  allClear: 'Nada te necesita ahora.',
  needsYou: 'Te necesita',
  noNotes: 'Aún no hay novedades.',
  title: 'Avisos',
  view: 'Ver',
};
