import type { runMap as english } from '../en/runMap';
import type { Translation } from '../translation';

export const runMap: Translation<typeof english> = {
  afterLock: 'Salida de la parada con hora fija',
  completed: 'Parada completada',
  drive: 'Viaje planeado',
  fit: 'Ver toda la ruta',
  fixedAt: 'Cita fija: {time}',
  home: 'Punto de partida',
  loading: 'Trazando tu viaje…',
  missingStops: 'Algunas paradas no tienen ubicación en el mapa. Se muestran las demás.',
  noHome: 'Guarda tu punto de partida para ver el viaje.',
  pinsOnly: 'Tus paradas',
  stop: 'Parada {number}',
  unavailable: 'No se pudo trazar el viaje. Tus paradas siguen en el mapa.',
};
