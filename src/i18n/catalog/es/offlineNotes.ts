import type { bush as english } from '../en/offlineNotes';
import type { Translation } from '../translation';

export const bush: Translation<typeof english> = {
  addressAreaPlaceholder: 'Dirección / Zona',
  areYouSure: '¿Seguro?',
  bookingQueued: 'La reserva está en espera. Esta nota se quitará cuando el trabajo se sincronice.',
  convertNamed: 'Convertir en trabajo: {name}',
  deleteAfterSaveFailed:
    'El trabajo SÍ se agendó, pero esta nota no se pudo quitar. Reintenta la reserva guardada para quitarla; no lo agendes otra vez.',
  deleteNamed: 'Eliminar nota: {name}',
  deleteNote: 'Eliminar nota',
  enterName: 'Escribe un nombre.',
  jobDetailsPlaceholder: 'Trabajo / Precio',
  loadFailed: 'No se pudieron cargar las notas. Vuelve a abrir Notas sin conexión.',
  namePhonePlaceholder: 'Nombre / Teléfono',
  noNotesYet: 'Aún no hay notas.',
  noteAddress: 'Dirección de la nota: {address}',
  offlineModeSaveSync:
    'No tienes conexión. Las notas se guardan en este teléfono. Conviértelas en trabajos cuando vuelvas a tenerla.',
  saveFailed: 'La nota no se guardó. Tu texto sigue aquí; vuelve a intentarlo.',
  stillOffline: 'Sigues sin conexión',
  stillOfflineBody: 'Vuelve a donde haya señal para convertir esto en un trabajo.',
  tapArrowConvert: 'Las notas se quedan en este teléfono. Toca la flecha para convertir una en trabajo.',
  title: 'Notas sin conexión',
};
