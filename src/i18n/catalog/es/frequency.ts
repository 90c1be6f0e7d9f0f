import type { frequency as english } from '../en/frequency';
import type { Translation } from '../translation';

export const frequency: Translation<typeof english> = {
  biMonthly: 'Bimestral (8 sem.)',
  daily: 'Diario',
  fortnightly: 'Quincenal',
  monthly4w: 'Mensual (4 sem.)',
  quarterly: 'Trimestral',
  sixMonths: 'Cada 6 meses',
  sixWeekly: 'Cada 6 semanas',
  threeWeekly: 'Cada 3 semanas',
  weekly: 'Semanal',
};
