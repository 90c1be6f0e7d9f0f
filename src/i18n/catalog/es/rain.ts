import type { rain as english } from '../en/rain';
import type { Translation } from '../translation';

export const rain: Translation<typeof english> = {
  couldNotCalculatePlan: 'No se pudo calcular el plan: {message}',
  couldNotLoadSchedule: 'No se pudo cargar tu horario — espera un segundo y vuelve a intentarlo.',
  couldNotReadSchedule: 'No se pudieron leer tus trabajos agendados: {message}',
  onlineRequiredAutoCalc: 'Necesito internet para revisar tu horario.',
  onlineRequiredPushBack: 'Para aplazar los trabajos hace falta internet.',
  onlineRequiredTitle: 'Necesitas conexión',
  routeHint: 'Toca un día para reordenarlo y manejar menos.',
  stillWakingUp: 'Todavía cargando — espera un segundo y vuelve a intentarlo.',
};
