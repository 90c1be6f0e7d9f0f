import type { lockJobs as english } from '../en/lockJobs';
import type { Translation } from '../translation';

export const lockJobs: Translation<typeof english> = {
  dropRefused: 'Un trabajo fijo se queda a su hora, y ese cambio dejaría dos horas fijas en desorden.',
  helperLock:
    'La ruta de quien ayuda en {name} ({time}) no se puede ordenar alrededor de ese trabajo sin un choque, así que no cambió.',
  lock: 'Fijar',
  lockAtTime: 'Fijar a una hora',
  lockedNoDrag: 'Tiene hora fija. Quítala para moverlo.',
  locksChanged: 'Una hora fija cambió mientras se optimizaba. No se movió nada. Vuelve a intentarlo.',
  nothingSaved: 'No se guardó nada. Tu orden y tus horas fijas siguen igual.',
  overdue:
    'La hora fija de {name} ({time}) ya pasó y el trabajo no ha empezado, así que sigue como el próximo de la ruta.',
  partialSaved:
    'Se guardaron algunas horas fijas, pero no todas, y el orden no se guardó. Revisa el día y vuelve a intentarlo.',
  recurringNote: 'Si el trabajo se repite, al guardar eliges solo esta visita o también las siguientes.',
  reordered: 'Los trabajos fijos quedaron donde les toca por su hora. Guarda para conservar este orden.',
  reorderHelp:
    'Arrastra para reordenar. Toca el candado para dejar un trabajo a su hora. Para empezar por un trabajo, fíjalo a tu hora de inicio; para terminar en él, fíjalo a tu hora de cierre.',
  reorderHelpMultiCrew:
    'Arrastra para ordenar el día. La ruta de cada persona sigue ese orden. Toca el candado para dejar un trabajo a su hora. Para empezar por un trabajo, fíjalo a la hora de inicio; para terminar en él, fíjalo a la hora de cierre.',
  rowLock: 'Fijar {name} a una hora',
  rowUnlock: '{name} tiene hora fija: {time}. Toca para cambiarla o quitarla.',
  saved: 'Hora fija: {time}.',
  saveFailed: 'No se pudo guardar la hora fija. No cambió nada más.',
  sharedLock:
    'Esta ruta comparte trabajos con otra persona. Con el nuevo orden llegaría tarde a {name} ({time}), así que la ruta no cambió.',
  sheetHint: 'Este trabajo se queda a esta hora. Optimizar organiza el resto del día alrededor.',
  spill: {
    one: '{count} trabajo no cabe antes de tu hora fija ({time}) y queda después.',
    other: '{count} trabajos no caben antes de tu hora fija ({time}) y quedan después.',
  },
  tooTight:
    'La hora fija de {name} ({time}) choca con otra hora fija o con un trabajo ya empezado. El orden no cambió. Quítala, o marca como listo lo que ya empezó, para optimizar el resto.',
  tooTightRun:
    'La hora fija de {name} ({time}) choca con otra hora fija o con un trabajo ya empezado, así que la ruta de esa persona no cambió. Las demás se optimizaron.',
  unlock: 'Quitar hora',
  unlocked: 'Hora fija quitada.',
};
