import type { gstCodes as english } from '../en/gstCodes';
import type { Translation } from '../translation';

export const gstCodes: Translation<typeof english> = {
  claimedHint: 'Recibo o factura con {tax} en el precio. Lo recuperas.',
  excluded: 'Fuera del BAS',
  excludedHint: 'Sueldos, super, multas.',
  exemptHint: 'Exento o a tipo cero, como comisiones del banco e intereses.',
  gst: '{tax} incluido',
  gst_free: 'Sin {tax}',
  gst_freeHint:
    'Exento de {tax} o “input taxed”: comisiones del banco, intereses, cargos municipales, alimentos básicos.',
  gstHint: 'Factura fiscal con {tax} en el precio. Se reclama en 1B.',
  input_taxed: 'Input taxed',
  input_taxedHint: 'Comisiones del banco e intereses. Sin crédito.',
  notOnReturn: 'Fuera de la declaración de {tax}',
  notOnReturnHint: 'Sueldos, multas.',
};
