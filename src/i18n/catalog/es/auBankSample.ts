import type { auBankSample as english } from '../en/auBankSample';
import type { Translation } from '../translation';

export const auBankSample: Translation<typeof english> = {
  account: 'Cuenta de negocio de muestra ··4821. {count} transacciones ficticias importadas.',
  badge: 'Muestra interactiva · AUD',
  chooseBank: 'Elige el banco de muestra',
  confirm: 'Confirmar coincidencia de muestra',
  connect: 'Conectar banco de muestra',
  connectBody:
    'Prueba a conectar, emparejar un pago y deshacer. No hace falta entrar a tu banco ni conectar nada real.',
  connected: 'Redgum Bank · muestra conectada',
  connectTitle: 'Empieza con un banco de muestra',
  consentBody:
    'En una conexión real revisas qué comparte tu banco y por cuánto tiempo. Aquí, importar solo crea datos de muestra en esta pantalla. No da ningún permiso ni comparte nada.',
  consentTitle: 'Así se comparten las transacciones del banco',
  continue: 'Continuar con Redgum Bank',
  disconnect: 'Simular permiso vencido',
  disconnectBody:
    'Cuando vence el permiso del banco, se detienen las importaciones y aún puedes revisar los pagos guardados. Esto simula el vencimiento, no Desconectar, que quita las transacciones importadas del banco.',
  disconnected: 'Permiso de muestra vencido',
  fictionalBank:
    'Redgum Bank es ficticio. Esta no es la pantalla de permiso que verás al conectar un banco real.',
  historyBody:
    'Este pago es anterior a la conexión de muestra. Aunque tenga referencia de factura, espera a que lo confirmes.',
  import: 'Importar transacciones de muestra',
  next: 'Importar el siguiente pago de muestra',
  nextBody:
    'Confirma el pago de Jess y luego importa otro. Si recuerdas a quien paga, el siguiente pago puede emparejarse solo con el mismo cliente. Si no, la muestra vuelve a preguntar.',
  nextImported: 'Siguiente pago de muestra importado',
  nextTitle: '¿Qué pasa la próxima vez?',
  notice:
    'Pagos y facturas ficticios. Todo lo que hagas se queda en esta muestra; tus registros reales no se tocan. Al salir de esta pantalla se reinicia.',
  reset: 'Reiniciar muestra',
  retainedFeed: 'No hay conexión bancaria activa. Los pagos guardados aparecen abajo.',
  simulated: 'Conexión simulada',
  summary: '{amount} emparejados en {count} pagos de muestra',
  summaryBody:
    'Una referencia de factura se emparejó sola. Dos clientes deben lo mismo, así que ese pago necesita que tú elijas. Siempre puedes deshacer.',
  title: 'Mira cómo se emparejan tus pagos',
};
