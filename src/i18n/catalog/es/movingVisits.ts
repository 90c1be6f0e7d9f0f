import type { phase3 as english } from '../en/movingVisits';
import type { Translation } from '../translation';

export const phase3: Translation<typeof english> = {
  bookingChanged: 'Esta visita cambió en otro dispositivo. Actualiza y vuelve a intentarlo.',
  changeDateAndRepeatOnline:
    'Para cambiar la fecha y la repetición a la vez necesitas conexión. Vuelve a intentarlo cuando tengas señal.',
  changeDateAndRepeatSeparately:
    'Guarda la fecha y la repetición por separado, para revisar esta visita antes de cada cambio.',
  crewMoveOnlineRequired: 'Conéctate para mover esta visita del equipo, así les podemos avisar.',
  dateAndRepeatFailed: 'No se pudieron guardar la nueva fecha y la repetición. No cambió nada.',
  dateAndRepeatLaterVisit:
    'Una visita posterior de esta serie ya está lista, saltada o agendada antes de esta, así que la repetición no se puede rehacer desde aquí.',
  dateAndRepeatLaterWork:
    'Una visita posterior de esta serie ya se empezó, se facturó, se pagó o tiene horas registradas, así que la repetición no se puede rehacer desde aquí.',
  followingUnavailable:
    'Las próximas visitas no se pueden mover desde una visita completada o pagada. Elige solo esta visita.',
  last30Days: 'Últimos 30 días',
  month: 'Mes',
  notify: 'Avisar',
  offlineOrderReview: 'Cambio guardado en este teléfono. Revisa el orden del día cuando tengas señal.',
  optimize: 'Optimizar',
  planDay: 'Planear el día',
  reorder: 'Reordenar',
  singleVisitOnlyBody: 'Las otras visitas de esta serie se quedan donde están.',
  singleVisitOnlyTitle: '¿Mover solo esta visita?',
  startNow: 'Empezar desde ahora',
  tellClientBody: 'Revisa un aviso para esta visita que moviste. No se envía nada hasta que confirmes.',
  tellClientTitle: '¿Avisar al cliente?',
  week: 'Semana',
};
