import type { runHeader as english } from '../en/runHeader';
import type { Translation } from '../translation';

export const runHeader: Translation<typeof english> = {
  addWorker: 'Agregar trabajador a la ruta',
  awAddedResult: {
    one: '{name} ahora está en {count} trabajo. Puede marcar entrada y salida junto contigo.',
    other: '{name} ahora está en {count} trabajos. Puede marcar entrada y salida junto contigo.',
  },
  awAddToRun: 'Agregar a la ruta',
  awChooseWorker: 'Elige un trabajador',
  awConfirmBody: {
    one: 'Se agregará a {count} trabajo de este día. Podrá marcar entrada y salida y anotar horas junto contigo.',
    other:
      'Se agregará a {count} trabajos de este día. Podrá marcar entrada y salida y anotar horas junto contigo.',
  },
  awIntro:
    'Agrega un trabajador a la ruta de este día para que marque entrada y salida y anote horas junto contigo.',
  awNoTeamHint: 'Primero agrega un trabajador en Ajustes → Equipo; después podrás sumarlo a tu ruta aquí.',
  awNoTeamTitle: 'Aún no hay nadie en el equipo.',
  awNothingToAdd: 'Nada que agregar',
  awNoWorkerToRemove: 'No hay trabajador que quitar de esta ruta.',
  awOfflineBanner: 'Sin conexión — los cambios se sincronizarán después',
  awOnThisRun: 'En esta ruta',
  awOtherWorkerCount: {
    one: '{count} trabajo ya tiene otro trabajador.',
    other: '{count} trabajos ya tienen otro trabajador.',
  },
  awRemovedResult: {
    one: '{name} ya no está en {count} trabajo.',
    other: '{name} ya no está en {count} trabajos.',
  },
  awReplaceNote: 'Se hará el cambio.',
  awReplaceWorker: 'Reemplazar al trabajador actual',
  awSkipNote: 'Ahí no cambia nada.',
  awSwitchTo: 'Cambiar a',
  awSyncNote: 'Se sincronizará cuando vuelva la conexión.',
  awTodayNote: 'Solo hoy — los trabajos recurrentes no cambian.',
  awWorkerFallback: 'Trabajador',
  bulkReschedule: 'Reprogramar en grupo',
  bulkRescheduleDay: 'Mueve o intercambia los trabajos del {day}',
  bulkRescheduleToday: 'Mueve o intercambia los trabajos de hoy',
  dragJob: 'Arrastrar {name}',
  goToSettings: 'Ir a Ajustes',
  goToToday: 'Ir a hoy',
  mapCrewOverview: 'Las rutas de todos',
  moveDown: 'Mover hacia abajo',
  moveUp: 'Mover hacia arriba',
  nextDay: 'Día siguiente',
  notifyClients: 'Avisar a los clientes',
  notNow: 'Ahora no',
  optimize: 'Optimizar ruta',
  optimizeAlreadyBest: 'No hay una ruta más corta con los trabajos y las horas fijas actuales.',
  optimizeFailed: 'No se pudo optimizar la ruta. Vuelve a intentarlo.',
  optimizeNoHomeBody:
    'Agrega la dirección de tu casa o base en Ajustes para saber dónde empieza y termina tu día.',
  optimizeNoJobs: 'No hay trabajos pendientes que optimizar este día.',
  optimizeOffline: 'No se puede optimizar la ruta sin conexión.',
  optimizeRoadTimes:
    'Optimizada con tiempos reales de manejo. Powered by Geoapify, datos del mapa © colaboradores de OpenStreetMap.',
  optimizeRoadTimesCapped:
    'Ya se usaron todas las consultas de tiempos de manejo de este mes, así que no se pueden revisar más. Tu ruta no cambió.',
  optimizeRoadTimesUnavailable:
    'No se pudieron comprobar todos los tiempos de manejo. Tu ruta no cambió. Vuelve a optimizar en un momento.',
  optimizing: 'Optimizando la ruta…',
  previousDay: 'Día anterior',
  rainMode: '¿Cancelado por lluvia?',
  rescheduleNone: 'No quedan trabajos que mover este día. Primero ve al día con las flechas.',
  unnamedPerson: 'Operador',
};
