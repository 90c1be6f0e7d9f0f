import type { phaseB3 as english } from '../en/crewProgress';
import type { Translation } from '../translation';

export const phaseB3: Translation<typeof english> = {
  darkUnavailable: 'El modo oscuro no está disponible mientras se actualizan estas pantallas.',
  doneCount: 'Listos: {count}',
  fromJobTimes: 'según los trabajos',
  noClockOut: 'sin salida',
  pendingCount: 'Pendientes: {count}',
  setRate: 'Poner tarifa',
  skippedCount: 'Saltados: {count}',
  teamDirectoryRetry: 'No se pudieron actualizar los datos del equipo. Toca para reintentar.',
  teamRatesRetry: 'No se pudieron actualizar las tarifas de pago. Toca para reintentar.',
  whatsNewCount: 'Novedades ({count} sin leer)',
  you: '(Tú)',
};
