import type { phase2 as english } from '../en/runCards';
import type { Translation } from '../translation';

export const phase2: Translation<typeof english> = {
  assignedTo: 'Asignado a {name}',
  cardSize: 'Tamaño de tarjetas',
  doneAndInvoice: 'Marcar listo y facturar',
  invoiceNumber: 'Factura #{number}',
  large: 'Grande',
  medium: 'Mediano',
  notes: 'Tiene notas',
  open: 'Abrir',
  photosMark: 'Tiene fotos',
  pinned: 'Hora fija',
  small: 'Pequeño',
};
