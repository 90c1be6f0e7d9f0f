import type { fiskilSandbox as english } from '../en/fiskilSandbox';
import type { Translation } from '../translation';

export const fiskilSandbox: Translation<typeof english> = {
  cancelConnection: 'Cancelar conexión',
  connect: 'Conectar banco de prueba',
  failed: 'No se pudo cargar el banco de prueba. Revisa tu conexión y vuelve a intentarlo.',
  more: 'Cargar más',
  noAccounts: 'Aún no hay cuentas conectadas.',
  noDescription: 'Sin descripción',
  notice:
    'Solo datos de un banco de prueba. Estas transacciones no pueden cambiar tus facturas ni tus pagos.',
  noTransactions: 'No hay transacciones en esta cuenta.',
  open: 'Conexión bancaria australiana · prueba',
  pending: 'Pendiente',
  posted: 'Registrada',
  refresh: 'Actualizar cuentas',
  selected: 'Seleccionada',
  title: 'Banco de prueba',
};
