import type { howToPay as english } from '../en/howToPay';
import type { Translation } from '../translation';

export const howToPay: Translation<typeof english> = {
  addHowClientsPay: 'Agrega cómo te pagan tus clientes',
  alreadyAbsorbing: 'Tú ya pagas la comisión de tarjeta. Tus clientes pagan el monto de la factura.',
  bankReconcileUs:
    'Si conectas tu banco, las transferencias, los pagos por Zelle y los depósitos de cheques se emparejan con tus facturas. Si no, marca las facturas como pagadas cuando llegue el dinero, para que no salga un recordatorio.',
  bankTransfer: 'Transferencia bancaria',
  cardOff: 'Pagos con tarjeta: configúralos abajo con Stripe.',
  cardOffAbsorb: 'Dejar de cobrarles la comisión de tarjeta',
  cardOffAddFirst: 'Primero agrega cómo te pagan tus clientes',
  cardOffMessage:
    'Dejar de cobrar la comisión: tus clientes siguen pagando con tarjeta y tú pagas la comisión. Desactivar los pagos en línea: sin botón Pagar ahora, y las facturas dicen de qué otra forma pagarte.',
  cardOffTitle: '¿Desactivar los pagos con tarjeta?',
  cardOffTurnOff: 'Desactivar pagos en línea',
  cardOn: 'Pagos con tarjeta: activados (botón Pagar ahora).',
  cash: 'Efectivo',
  cashApp: 'Cash App',
  cashAppField: '$Cashtag',
  cashHelper: 'No hacen falta datos. Las facturas dicen que aceptas efectivo.',
  check: 'Cheque',
  checklistCard: 'Pagos con tarjeta por Stripe',
  checklistOutside: 'Zelle, Venmo, cheque o efectivo',
  checkMail: 'Enviar los cheques a (opcional)',
  checkMailPlaceholder: 'Calle, ciudad, estado y ZIP',
  checkPayable: 'Cheques a nombre de',
  errCashAppEmpty: 'Agrega tu $Cashtag o desactiva Cash App.',
  errCashAppInvalid: 'Un $Cashtag tiene hasta 20 letras, números o _.',
  errCheckEmpty: '¿A nombre de quién van los cheques?',
  errVenmoEmpty: 'Agrega tu usuario de Venmo o desactiva Venmo.',
  errVenmoInvalid: 'Un usuario de Venmo tiene de 5 a 30 letras, números, - o _.',
  errZelleEmpty: 'Agrega tu teléfono o correo de Zelle, o desactiva Zelle.',
  errZelleInvalid: 'Eso no parece un teléfono de EE. UU. ni un correo.',
  needDetails:
    'Agrega arriba cómo te pagan tus clientes (Zelle, Venmo, cheque o efectivo), para que las facturas sigan diciendo cómo pagar.',
  noteHint:
    'Los datos de pago que escribes aquí no llegan al correo ni a los recordatorios. Márcalos en Configura cómo te paga tu cliente, y cada factura dirá cómo pagar.',
  nothingYet: 'Aún no hay nada. Tus facturas no dicen cómo pagar.',
  notSet: 'Sin definir',
  offInSettings: '{method} (desactivado en Ajustes)',
  onlineOffBodyBank:
    'Las facturas mostrarán solo tus datos bancarios: sin tarjeta y sin enlace Pagar ahora. AutoPay queda en pausa hasta que lo vuelvas a activar.',
  onlineOffBodyUs:
    'Las facturas no tendrán el botón Pagar ahora. Dirán de qué otra forma pagarte. AutoPay queda en pausa hasta que lo vuelvas a activar.',
  onlinePaymentsNoteBank:
    'Desactivado: las facturas muestran solo tus datos bancarios. Sin tarjeta y sin enlace Pagar ahora. AutoPay queda en pausa.',
  onlinePaymentsNoteUs:
    'Desactivado: sin botón Pagar ahora. Las facturas dicen de qué otra forma pagarte. AutoPay queda en pausa.',
  remindersBlocked:
    'Los recordatorios aún no pueden salir. Tus facturas no dicen cómo te pueden pagar tus clientes.',
  remindersStartLater: 'Los recordatorios empezarán cuando tus facturas digan cómo pagar.',
  rowHint: 'Marca cómo te pagan tus clientes. Saldrá en esta factura y en todas las siguientes.',
  rowNone: 'La factura aún no dice cómo pagar',
  savedNoReminders: 'Guardado. Tus facturas ya dicen cómo pagar.',
  savedReminders:
    'Guardado. Desde hoy salen recordatorios de las facturas sin pagar. Marca un cheque o un pago por Zelle como pagado cuando llegue.',
  saveFailed: 'No se pudo guardar cómo te pagan tus clientes. Revisa tu conexión y vuelve a intentarlo.',
  sub: 'Marca todo lo que aceptas. Lo que escribas aquí sale en cada factura, para que tus clientes sepan adónde enviar el dinero.',
  title: '¿Cómo te pagan tus clientes?',
  usuallyPaysBy: 'Normalmente paga con',
  valCard: 'Tarjeta',
  valChecks: 'Cheques',
  valMore: '+{n}',
  valNotSetUp: 'Sin configurar',
  venmo: 'Venmo',
  venmoField: 'Usuario de Venmo',
  zelle: 'Zelle',
  zelleField: 'Teléfono o correo de Zelle',
  zellePlaceholder: '212-555-0123 o jess@example.com',
};
