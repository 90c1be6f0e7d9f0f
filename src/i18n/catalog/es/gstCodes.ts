import type { gstCodes as english } from '../en/gstCodes';
import type { Translation } from '../translation';

export const gstCodes: Translation<typeof english> = {
  excluded: 'Fuera del BAS',
  excludedHint: 'Sueldos, super, multas, gastos personales.',
  gst: '{tax} incluido',
  gst_free: 'Sin {tax}',
  gst_freeHint:
    'Exento de {tax} o “input taxed”: comisiones del banco, intereses, cargos municipales, alimentos básicos.',
  gstHint: 'Factura fiscal con {tax} en el precio. Se reclama en 1B.',
  input_taxed: 'Input taxed',
  input_taxedHint: 'Comisiones del banco e intereses. Sin crédito.',
};
