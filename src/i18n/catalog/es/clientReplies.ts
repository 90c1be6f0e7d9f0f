import type { clientReplies as english } from '../en/clientReplies';
import type { Translation } from '../translation';

export const clientReplies: Translation<typeof english> = {
  empty: 'No hay respuestas nuevas',
  loadFailed: 'No se pudieron cargar las respuestas. Desliza hacia abajo para volver a intentarlo.',
  title: 'Respuestas de clientes',
  unknownClient: 'Un cliente',
};
