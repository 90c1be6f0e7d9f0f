import type { common as english } from '../en/common';
import type { Translation } from '../translation';

export const common: Translation<typeof english> = {
  add: 'Agregar',
  appName: 'Tavrel',
  back: 'Atrás',
  cancel: 'Cancelar',
  changedMeanwhile: 'Esto ha cambiado desde que lo abriste',
  close: 'Cerrar',
  confirm: 'Confirmar',
  connectionRetry: 'Revisa tu conexión y vuelve a intentarlo.',
  continue: 'Continuar',
  copied: 'Copiado',
  couldntRefreshHistoryBody:
    'Se muestran los trabajos guardados en el teléfono — los totales pueden estar incompletos hasta que te reconectes.',
  couldntRefreshHistoryTitle: 'No se pudo actualizar el historial',
  dbErrAlreadyExists: 'Eso ya existe — desliza hacia abajo para actualizar y revisa.',
  dbErrCannotAddSelfHelper: 'No puedes agregarte como tu propio ayudante en un trabajo.',
  dbErrClientNotAvailable:
    'Este cliente aún no está disponible en tu cuenta — quizá se está subiendo, o lo quitaron. Desliza hacia abajo para actualizar tus clientes y vuelve a elegirlo.',
  dbErrClientNotOnAccount:
    'Ese cliente ya no está en esta cuenta. Desliza hacia abajo para actualizar y vuelve a elegirlo.',
  dbErrFallbackGeneric: 'Algo salió mal. Vuelve a intentarlo.',
  dbErrImageUnreadable: 'No se pudo leer esa imagen. Vuelve a elegirla.',
  dbErrIncompleteRecord: 'Falta algo en ese registro. Revisa los datos y vuelve a intentarlo.',
  dbErrJobNotFound: 'Ese trabajo ya no está — desliza hacia abajo para actualizar tu ruta.',
  dbErrLocationNotOnClient:
    'Ese lugar guardado ya no está en este cliente. Desliza hacia abajo para actualizar y vuelve a elegirlo.',
  dbErrNoConnection: 'Sin conexión. No cambió nada — vuelve a intentarlo cuando tengas señal.',
  dbErrNoPermission:
    'No tienes permiso para hacer eso en esta cuenta. Si entraste como miembro del equipo, lo tiene que hacer tu administrador.',
  dbErrPhotoLimit:
    'Esta factura ya muestra el máximo de fotos. Oculta una en la factura y vuelve a intentarlo.',
  dbErrPrepaidCreditConflict:
    'El crédito prepago de esta visita no coincide con su estado de pago, así que no se descontó del paquete. Revisa el saldo prepago del cliente antes de facturar.',
  dbErrPrepaidVisitRead:
    'No se pudieron revisar todas las visitas prepagas del cliente. Actualiza y vuelve a emparejar las visitas antes de vincular una factura.',
  dbErrReferralPartnerSet: 'Tu socio de referidos ya está definido y no se puede cambiar.',
  dbErrRetryAction: 'No se completó. Actualiza el día y vuelve a intentarlo.',
  dbErrServerUnreachable: 'No se pudo conectar con el servidor. Revisa tu conexión y vuelve a intentarlo.',
  dbErrSessionExpired: 'Tu sesión venció. Cierra y abre la app, y vuelve a intentarlo.',
  dbErrSessionNeedsRefresh: 'Hay que renovar tu sesión. Cierra y abre la app, y vuelve a intentarlo.',
  dbErrVisitNotUndoable:
    'Esta visita ya no es una visita prepaga simple — quizá ya se facturó o se pagó. Desliza hacia abajo para actualizar y revisa la factura.',
  dbErrWorkerNotActive:
    'Ese trabajador ya no está activo en tu equipo. Revisa Ajustes → Equipo y vuelve a intentarlo.',
  dbErrWrongAccount:
    'Ese trabajo, factura o foto es de otra cuenta, así que no se puede vincular aquí. Desliza hacia abajo para actualizar y vuelve a intentarlo.',
  delete: 'Eliminar',
  didYouMeanEmail: '¿Quisiste decir {email}?',
  done: 'Listo',
  edit: 'Editar',
  error: 'Error',
  gotIt: 'Entendido',
  keepStored: 'Dejar lo guardado: {stored}',
  loading: 'Cargando…',
  loadingTavrel: 'Cargando Tavrel...',
  minutesShort: 'min',
  next: 'Siguiente',
  no: 'No',
  none: 'Ninguno',
  notAuthenticated: 'No has iniciado sesión.',
  offlineSaveFailed: 'No se pudo guardar este cambio para después. Vuelve a intentarlo.',
  ok: 'OK',
  optional: 'opcional',
  refreshRetry: 'Actualiza y vuelve a intentarlo.',
  resend: 'Reenviar',
  restore: 'Restaurar',
  retry: 'Reintentar',
  review: 'Revisar',
  save: 'Guardar',
  saveMine: 'Guardar lo mío: {mine}',
  saving: 'Guardando…',
  search: 'Buscar',
  send: 'Enviar',
  sessionExpired: 'Tu sesión venció.',
  signInAgain: 'Vuelve a iniciar sesión.',
  somethingWrongRetry: 'Algo salió mal. Vuelve a intentarlo.',
  today: 'Hoy',
  tomorrow: 'Mañana',
  undo: 'Deshacer',
  yes: 'Sí',
};
