import type { alerts as english } from '../en/alerts';
import type { Translation } from '../translation';

export const alerts: Translation<typeof english> = {
  alreadyPaid: 'Ya está pagado',
  blankPhotoBody:
    'Esa foto salió negra — es una falla conocida de la cámara del teléfono. ¿Tomarla otra vez?',
  blankPhotoTitle: 'La foto parece vacía',
  cameraAccessNeeded: 'Para tomar fotos hace falta acceso a la cámara.',
  cannotUndo: 'Esto no se puede deshacer.',
  catchupPartialSuccess: {
    one: '{count} visita completada, fallaron {failed}. Toca "Marcar listo" para reintentar.',
    other: '{count} visitas completadas, fallaron {failed}. Toca "Marcar listo" para reintentar.',
  },
  clientWillSeePhoto: 'Tu cliente verá esta foto en su factura.',
  couldNotDeleteJob: 'No se pudo eliminar el trabajo.',
  crashBody: 'Lo sentimos, ocurrió un error inesperado. Ya quedó registrado.',
  crashTitle: '¡Ups! Algo salió mal.',
  deletePhoto: 'Eliminar foto',
  grantPermission: 'Dar permiso',
  photoCouldntLoad: 'No se pudo cargar la foto',
  photoCouldntLoadHint: 'Revisa tu señal, cierra las fotos y ábrelas de nuevo.',
  photoPermissionNeeded:
    'En los ajustes del teléfono, permite que Tavrel agregue fotos y vuelve a intentarlo.',
  photoSaveFailed: 'No se guardó — revisa tu señal y vuelve a intentarlo.',
  reconnectingSavedData: 'Reconectando — datos guardados',
  restartApp: 'Reiniciar app',
  restartFailed: 'No se pudo reiniciar',
  restartFailedBody: 'Cierra la app por completo y ábrela de nuevo.',
  retakePhoto: 'Tomar otra vez',
  savedOfflineSeries:
    'Guardado sin conexión — las próximas visitas también se moverán cuando vuelva la señal.',
  savedOfflineSync: 'Guardado sin conexión — se sincronizará cuando vuelva la señal.',
  seriesChangeLate: {
    one: 'Tu cambio para todas las próximas visitas de {clients} esperó demasiado tiempo sin señal. Solo una visita lo tiene: vuelve a cambiar la serie.',
    other:
      'Tus cambios para todas las próximas visitas de {clients} esperaron demasiado tiempo sin señal. Solo una visita de cada serie los tiene: vuelve a cambiar esas series.',
  },
  sharingUnavailable: 'Este dispositivo no permite compartir',
  showingOnInvoice: 'Se ve en la factura',
  showOnInvoice: 'Mostrar en la factura',
  switchCamera: 'Cambiar de cámara',
  syncConflict: {
    one: '{count} cambio hecho sin conexión no se pudo aplicar porque el mismo trabajo se actualizó en otro lado (otro dispositivo o la oficina): {clients}. Desliza hacia abajo para actualizar y revisa tu horario.',
    other:
      '{count} cambios hechos sin conexión no se pudieron aplicar porque los mismos trabajos se actualizaron en otro lado (otro dispositivo o la oficina): {clients}. Desliza hacia abajo para actualizar y revisa tu horario.',
  },
  tapToShowOnInvoice: 'Toca para poner esta foto en la factura que abre tu cliente.',
  useAnywayPhoto: 'Usar igual',
};
