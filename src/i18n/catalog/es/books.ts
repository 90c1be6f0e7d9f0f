import type { books as english } from '../en/books';
import type { Translation } from '../translation';

export const books: Translation<typeof english> = {
  amount: 'Importe',
  category: 'Categoría',
  choose: '¿Qué contabilidad quiere ver?',
  client: 'Cliente',
  closed: '{business} ya no comparte su contabilidad con usted.',
  date: 'Fecha',
  disputed: 'En disputa',
  ended: 'Su sesión se ha cerrado.',
  expense: 'Gasto',
  expensesFile: 'Gastos (CSV)',
  failed: 'Pago fallido',
  files: 'Archivos',
  incomeFile: 'Ingresos (CSV)',
  invoice: 'Factura',
  invoicesFile: 'Todas las facturas, de cualquier período (CSV)',
  issued: 'Emitida',
  noExpenses: 'No hay gastos en este período.',
  noInvoices: 'No hay facturas en este período.',
  none: 'Ningún negocio comparte su contabilidad con usted',
  noneHint:
    'Pida al dueño que invite al correo con el que inició sesión, en los ajustes, en Acceso del contador.',
  others: 'Otros negocios',
  paid: 'Pagada',
  processing: 'Pago en camino',
  refunded: 'Reembolsada',
  report: 'Informe',
  status: 'Estado',
  unpaid: 'Sin pagar',
  vendor: 'Proveedor',
};
