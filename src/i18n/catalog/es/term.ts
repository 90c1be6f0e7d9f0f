import type { term as english } from '../en/term';
import type { Translation } from '../translation';

export const term: Translation<typeof english> = {
  autopay: 'AutoPay',
  charge: 'Cobrar',
  client: 'Cliente',
  clients: 'Clientes',
  completed: 'Completado',
  crew: 'Trabajador',
  done: 'Listo',
  expense: 'Gasto',
  invoice: 'Factura',
  job: 'Trabajo',
  jobs: 'Trabajos',
  owed: 'Por cobrar',
  paid: 'Pagado',
  pending: 'Pendiente',
  prepaid: 'Prepago',
  quote: 'Cotización',
  run: 'Ruta',
  seasonal: 'Temporada',
  skip: 'Saltar',
  skipped: 'Saltado',
  team: 'Equipo',
  visit: 'Visita',
};
