import type { books as english } from '../en/books';
import type { Translation } from '../translation';

export const books: Translation<typeof english> = {
  amount: 'Importe',
  category: 'Categoría',
  choose: '¿Qué contabilidad quieres ver?',
  client: 'Cliente',
  closed: '{business} ya no comparte su contabilidad contigo.',
  date: 'Fecha',
  ended: 'Tu sesión se ha cerrado.',
  expense: 'Gasto',
  expensesFile: 'Gastos (CSV)',
  files: 'Archivos',
  incomeFile: 'Ingresos (CSV)',
  invoice: 'Factura',
  invoicesFile: 'Todas las facturas, de cualquier periodo (CSV)',
  issued: 'Emitida',
  noExpenses: 'No hay gastos en este periodo.',
  noInvoices: 'No hay facturas en este periodo.',
  none: 'Ningún negocio comparte su contabilidad contigo',
  noneHint: 'Pide al dueño que invite a este correo en los ajustes, en Acceso del contador.',
  others: 'Otros negocios',
  report: 'Informe',
  signInAgain: 'Volver a entrar',
  status: 'Estado',
  vendor: 'Proveedor',
};
