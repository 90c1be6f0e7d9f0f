import type { assignJobs as english } from '../en/assignJobs';
import type { Translation } from '../translation';

export const assignJobs: Translation<typeof english> = {
  addHelperSub: 'Se suma un segundo trabajador. El principal se queda.',
  addHelperTitle: 'Agregar un ayudante',
  already: {
    one: '{count} trabajo ya está así. Se queda igual.',
    other: '{count} trabajos ya están así. Se quedan igual.',
  },
  assign: 'Asignar',
  buttonAddHelper: {
    one: 'Agregar ayudante a {count} trabajo',
    other: 'Agregar ayudante a {count} trabajos',
  },
  buttonGive: {
    one: 'Asignar {count} trabajo',
    other: 'Asignar {count} trabajos',
  },
  buttonRemoveHelper: {
    one: 'Quitar ayudante de {count} trabajo',
    other: 'Quitar ayudante de {count} trabajos',
  },
  buttonTakeOff: {
    one: 'Quitar de {count} trabajo',
    other: 'Quitar de {count} trabajos',
  },
  buttonUnassign: {
    one: 'Dejar {count} trabajo sin asignar',
    other: 'Dejar {count} trabajos sin asignar',
  },
  cardButton: 'Asignar trabajos',
  changedElsewhere: 'Este trabajo cambió en otro dispositivo, así que se dejó como estaba.',
  changedResult: {
    one: '{count} trabajo cambiado.',
    other: '{count} trabajos cambiados.',
  },
  crewPickUp: 'El equipo verá el cambio la próxima vez que abra la app.',
  failedFallback: 'No se pudo guardar. Revisa tu conexión.',
  giveSub: 'Cambia el trabajador principal.',
  giveTitle: 'Asignarlos a alguien',
  headlineAddHelper: {
    one: 'Agregar a {name} como ayudante en {count} trabajo',
    other: 'Agregar a {name} como ayudante en {count} trabajos',
  },
  headlineGive: {
    one: 'Asignar {count} trabajo a {name}',
    other: 'Asignar {count} trabajos a {name}',
  },
  headlineRemoveHelper: {
    one: 'Quitar el ayudante de {count} trabajo',
    other: 'Quitar el ayudante de {count} trabajos',
  },
  headlineTakeOff: {
    one: 'Quitar a {name} de {count} trabajo',
    other: 'Quitar a {name} de {count} trabajos',
  },
  headlineUnassign: {
    one: 'Dejar {count} trabajo sin asignar',
    other: 'Dejar {count} trabajos sin asignar',
  },
  helperDropped: {
    one: 'También se quita el ayudante de {count} trabajo: sin trabajador principal no puede haber ayudante.',
    other:
      'También se quitan los ayudantes de {count} trabajos: sin trabajador principal no puede haber ayudante.',
  },
  helperKept: {
    one: 'El ayudante de {count} trabajo se queda.',
    other: 'Los ayudantes de {count} trabajos se quedan.',
  },
  helperPromoted: {
    one: '{name} ayudaba en {count} trabajo y ahora queda a cargo.',
    other: '{name} ayudaba en {count} trabajos y ahora queda a cargo.',
  },
  loadFailed: 'Para asignar trabajos hace falta internet. No se pudieron cargar los trabajos.',
  me: 'Yo',
  menuItem: 'Asignar trabajos',
  needsInternet: 'Para asignar trabajos hace falta internet. Conéctate y vuelve a intentarlo.',
  noPending: 'No hay trabajos pendientes el {date}.',
  noPeople: 'No hay a quién elegir. Agrega a tu gente en Equipo.',
  nothingChanged: 'No cambió nada.',
  nothingToChange: 'No hay nada que cambiar. Regresa y marca otros trabajos o elige a otra persona.',
  notifiedResult: {
    one: 'Se avisó a {count} persona.',
    other: 'Se avisó a {count} personas.',
  },
  notifyNote: {
    one: '{names} recibirá una notificación.',
    other: '{names} recibirán una notificación cada uno.',
  },
  notTried: 'Sin cambios: se detuvo antes.',
  pickPerson: '¿Quién?',
  reasonHasHelper: 'Ya tiene a {name} como ayudante. Para cambiarlo, primero quita al ayudante.',
  reasonIsMain: '{name} ya está a cargo.',
  reasonNoMain: 'Aún no tiene trabajador principal. Primero asígnalo a alguien.',
  reasonOnSite: 'Ahora están en el lugar. Cámbialo desde el trabajo cuando termine la visita.',
  reasonPaid: 'Pagado o con un pago en proceso, así que el ayudante se queda igual.',
  removeHelperSub: 'Quita al segundo trabajador. El principal se queda.',
  removeHelperTitle: 'Quitar el ayudante',
  repeatNote:
    'Solo cambian estas visitas. Las otras visitas de un trabajo recurrente conservan su trabajador.',
  skippedTitle: {
    one: '{count} trabajo se queda igual',
    other: '{count} trabajos se quedan igual',
  },
  stopped: 'Se detuvo antes: falló la conexión o el servidor. Los trabajos de esta lista no cambiaron.',
  takeOffSub: 'Deja de estar en ellos, como principal o como ayudante.',
  takeOffTitle: 'Quitar a {name} de estos trabajos',
  title: 'Asignar trabajos',
  unassignedSub: 'Sin trabajador. Si hay ayudante, también se quita.',
  undoAfter: 'Puedes deshacerlo enseguida.',
  undone: {
    one: '{count} trabajo quedó como antes.',
    other: '{count} trabajos quedaron como antes.',
  },
  unknownResult: {
    one: 'No se pudo confirmar {count} trabajo. Revisa la ruta antes de volver a intentarlo.',
    other: 'No se pudieron confirmar {count} trabajos. Revisa la ruta antes de volver a intentarlo.',
  },
  unknownState: 'No se pudo confirmar quién tiene este trabajo ahora. Revísalo antes de volver a intentarlo.',
  updatedSince: 'Este trabajo cambió después de que abriste esto. Cierra y vuelve a intentarlo.',
  which: 'Cuáles',
  whichCount: '{selected} de {total} trabajos marcados',
  whichFrom: 'Los trabajos de {name} están marcados. Marca o desmarca los que quieras.',
  whichNone: 'Marca los trabajos que quieres cambiar.',
  whichTitle: '¿Qué trabajos?',
  who: 'Quién',
  whoTitle: {
    one: '¿Qué quieres cambiar en este trabajo?',
    other: '¿Qué quieres cambiar en estos {count} trabajos?',
  },
};
