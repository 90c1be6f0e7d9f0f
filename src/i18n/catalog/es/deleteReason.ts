import type { deleteReason as english } from '../en/deleteReason';
import type { Translation } from '../translation';

export const deleteReason: Translation<typeof english> = {
  closing: 'Voy a cerrar o cambiar mi negocio',
  detailsLabel: '¿Qué hicimos mal o qué faltaba?',
  detailsPlaceholder: 'Cuéntanos en una o dos frases',
  hardToUse: 'Es muy difícil de usar',
  hint: 'Obligatorio, 10 caracteres o más. Leemos todas las respuestas.',
  missingFeature: 'Falta algo que necesito',
  notWorking: 'Algo no funcionó',
  other: 'Otra cosa',
  otherApp: 'Uso otra app',
  price: 'Es muy cara',
  question: '¿Por qué quieres eliminar tu cuenta?',
  title: 'Antes de que te vayas',
  trying: 'Solo la estaba probando',
};
