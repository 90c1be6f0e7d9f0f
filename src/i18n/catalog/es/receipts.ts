import type { phaseB1 as english } from '../en/receipts';
import type { Translation } from '../translation';

export const phaseB1: Translation<typeof english> = {
  clearExpenseSearch: 'Borrar búsqueda de gastos',
  noInvoiceForReceipt: 'Este pago se registró en el trabajo, sin factura.',
  notCounted: 'No cuenta',
  receiptJobTitle: 'Trabajo pagado',
  receiptJobUnavailable: 'No se pudo cargar este trabajo. Revisa tu conexión y vuelve a intentarlo.',
  receiptStatusChanged: 'El estado del pago cambió',
  searching: 'Buscando…',
  searchRefreshFailed: 'No se pudo actualizar esta búsqueda. Reintenta para ver si hay resultados.',
  viewReceipt: 'Ver recibo',
};
