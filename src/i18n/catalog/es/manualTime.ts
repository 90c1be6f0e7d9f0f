import type { manualTime as english } from '../en/manualTime';
import type { Translation } from '../translation';

export const manualTime: Translation<typeof english> = {
  after: 'Después de {name} · {time}',
  afterClosing: 'Termina {mins} min después de tu jornada.',
  before: 'Antes de {name} · {time}',
  beforeWorkday: 'Empieza {mins} min antes de tu jornada para llegar a la cita fija.',
  bookAnyway: 'Agendar igual',
  cannotReachPin: 'Con el trabajo de alrededor llegas {mins} min tarde a una cita fija.',
  checkSchedule: 'Compara este lugar con las citas fijas.',
  homeUnknown: 'El viaje es aproximado, porque falta la dirección de casa o base.',
  hint: 'Agenda una cita a una hora exacta.',
  inputLabel: 'Hora de la cita',
  label: 'Hora manual',
  lockedAt: '{time} · Fija',
  lockHint: 'Esta hora queda fija. Las horas de los demás trabajos son aproximadas.',
  pastTime: 'Tendrías que haber empezado hace {mins} min.',
  placeholder: '12:00 PM',
  travelUnknown: 'El viaje es aproximado. Revisa la dirección y deja tiempo de más.',
};
