import type { phaseM1 as english } from '../en/moveJobs';
import type { Translation } from '../translation';

export const phaseM1: Translation<typeof english> = {
  alreadyThere: 'Ya está en su mejor día.',
  bestSpotsSub: 'Los reparte en los próximos 7 días donde haya lugar, cerca de tus otros trabajos.',
  bestSpotsTitle: 'Buscar los mejores lugares libres',
  dayCount: {
    one: 'un día',
    other: '{count} días',
  },
  daysResult: {
    one: 'En {count} día.',
    other: 'En {count} días.',
  },
  everyNoUndo: 'No se podrá deshacer: las próximas visitas de estas series se arman de nuevo.',
  fixedAt: 'Hora fija: {time}',
  fixedClash: 'Tiene hora fija ({time}), y el {date} ya hay otro trabajo fijo a esa hora.',
  fixedTime: 'Hora fija',
  hideList: 'Ocultar lista',
  leftBehind: {
    one: '{count} trabajo se queda donde está',
    other: '{count} trabajos se quedan donde están',
  },
  loadFailed: 'No se pudieron cargar estos trabajos. Revisa tu conexión.',
  moneyThisVisitOnly:
    'De las visitas pagadas o facturadas solo se mueve esta. Sus próximas visitas siguen como están.',
  move: 'Mover',
  moveBestSpots: {
    one: 'Mover {count} trabajo al mejor lugar libre',
    other: 'Mover {count} trabajos a los mejores lugares libres',
  },
  moveButton: {
    one: 'Mover {count} trabajo',
    other: 'Mover {count} trabajos',
  },
  movedResult: {
    one: '{count} trabajo movido.',
    other: '{count} trabajos movidos.',
  },
  movePickDay: {
    one: 'Mover {count} trabajo al {date}',
    other: 'Mover {count} trabajos al {date}',
  },
  moveShort: 'Mover',
  moveSwap: 'Intercambiar el {source} con el {target}',
  nextWorkingDay: 'El próximo día de trabajo',
  noPending: 'No hay trabajos pendientes el {date}.',
  noRoom: 'No hay lugar en los próximos 7 días.',
  nothingMoved: 'No se movió nada.',
  noUndo: 'Este cambio no se puede deshacer.',
  offlineList: 'Estás sin conexión. Puedes mirar, pero para mover trabajos hace falta internet.',
  paid: 'Pagado',
  pickDaySub: 'Elige el día. Quedan al final de la ruta de ese día.',
  pickDayTitle: 'Elegir un día',
  pickTheDay: 'Elige el día',
  prepaid: 'Prepago',
  processing: 'En proceso',
  pushAlongDetail:
    'Solo un día que se llena demasiado aplaza sus propios trabajos. Las citas fijas nunca se mueven. Los días libres no cuentan. Se detiene a los {max} días.',
  pushAlongSub:
    'Los pasa al próximo día de trabajo. Si ese día se llena demasiado, sus trabajos también se aplazan un día (hasta {max} días).',
  pushAlongSubDay:
    'Los pasa al {date}. Si ese día se llena demasiado, sus trabajos también se aplazan un día (hasta {max} días).',
  pushAlongTitleDay: '{day}, y aplazar el resto',
  pushFixedStay: {
    one: '{count} cita fija se queda donde está.',
    other: '{count} citas fijas se quedan donde están.',
  },
  pushLine: '{name}: del {from} al {to}',
  pushNoOthers: 'No hace falta mover otros trabajos.',
  pushOthers: {
    one: '{count} trabajo más, en {days}, se aplaza un día de trabajo.',
    other: '{count} trabajos más, en {days}, se aplazan un día de trabajo.',
  },
  pushOverfull: 'El {date} pasará de sus horas habituales.',
  pushStayLine: '{name}: se queda el {date} (hora fija)',
  seriesFollow: 'Los trabajos ya se movieron. Les siguen sus visitas repetidas: {done} de {total}.',
  seriesRefusedHint: 'Sus visitas posteriores siguen en el día anterior: muévelas desde cada trabajo.',
  seriesSkipped: {
    one: 'El cambio se detuvo antes, así que {count} serie recurrente no cambió. Sus visitas posteriores siguen en el día anterior.',
    other:
      'El cambio se detuvo antes, así que {count} series recurrentes no cambiaron. Sus visitas posteriores siguen en el día anterior.',
  },
  showList: 'Mostrar lista',
  swapButton: 'Intercambiar los dos días',
  swapDetail: {
    one: '{count} trabajo del {target} pasa al {source}.',
    other: '{count} trabajos del {target} pasan al {source}.',
  },
  swapEmpty: 'El {date} no tiene trabajos pendientes para intercambiar. Mejor usa Elegir un día.',
  swapNeedsAll: 'Intercambiar con otro día aparece cuando todos los trabajos están marcados.',
  swapSub: 'Los trabajos de este día y los del otro cambian de lugar.',
  swapTitle: 'Intercambiar con otro día',
  tellClients: {
    one: 'Avisar a este cliente',
    other: 'Avisar a estos {count} clientes',
  },
  title: 'Mover trabajos',
  tomorrow: 'Mañana',
  twiceThere: 'Dos visitas el {date}: {names}.',
  undoAfter: 'Puedes deshacerlo enseguida.',
  undone: {
    one: '{count} trabajo volvió a su día.',
    other: '{count} trabajos volvieron a su día.',
  },
  unknownResult: {
    one: 'No se pudo confirmar dónde quedó {count} trabajo. Revisa la ruta antes de volver a intentarlo.',
    other:
      'No se pudo confirmar dónde quedaron {count} trabajos. Revisa la ruta antes de volver a intentarlo.',
  },
  unknownState: 'No se pudo confirmar dónde quedó este trabajo. Revísalo antes de volver a intentarlo.',
  where: 'Adónde',
  whereTitle: {
    one: '¿Adónde va este trabajo?',
    other: '¿Adónde van estos {count} trabajos?',
  },
  which: 'Cuáles',
  whichCount: 'Trabajos que se moverán: {selected} de {total}',
  whichTitle: '¿Qué trabajos?',
};
