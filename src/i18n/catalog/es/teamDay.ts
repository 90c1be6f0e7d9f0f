import type { phase8 as english } from '../en/teamDay';
import type { Translation } from '../translation';

export const phase8: Translation<typeof english> = {
  byCrew: 'Por persona',
  crewEmpty: 'El equipo no tiene trabajo este día.',
  crewOwed: 'Facturas por cobrar: {count} · {amount}',
  crewReview: 'Revisar el día del equipo',
  crewShifts: 'Turnos del equipo',
  earned: 'Ganado: {amount}',
  home: 'Inicio',
  hours: '{count} horas',
  noClockIn: '{name} no marcó entrada',
  openFullDay: 'Abrir el día completo',
  outlierCheck: 'Revisa los precios fuera de lo común',
  overdueCount: 'Facturas vencidas: {count}',
  privacyPending:
    'Los permisos de oficina no están disponibles hasta que el servidor pueda quitar al instante el acceso a los totales del negocio.',
  progress: '{done} de {total} listos',
  run: 'Ruta',
  toInvoiceCount: 'Trabajos por facturar: {count}',
  whatCanSee: '¿Qué puede ver?',
};
