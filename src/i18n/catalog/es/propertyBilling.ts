import type { phase5b as english } from '../en/propertyBilling';
import type { Translation } from '../translation';

export const phase5b: Translation<typeof english> = {
  absorbFees: 'El negocio paga',
  addEmail: 'Agregar correo',
  addPhone: 'Agregar teléfono',
  autopay: 'AutoPay en esta propiedad',
  autopayHint: 'Si lo desactivas, las facturas de esta propiedad nunca se cobran solas.',
  billing: 'Facturación',
  billingEmail: 'Correo para facturas',
  billingName: 'Nombre en las facturas',
  cardFees: 'Comisiones de tarjeta',
  contact: 'Contactos',
  contactHint: 'A quién escribimos sobre esta propiedad.',
  delivery: 'Enviar facturas por',
  delivery_both: 'Correo + SMS',
  delivery_email: 'Correo',
  delivery_share: 'Compartir enlace',
  delivery_sms: 'SMS',
  invalidEmail: 'Ese correo no parece correcto.',
  lastContactRequired: 'Puedes cambiar el último teléfono o correo, pero no dejarlo vacío.',
  loadUnavailable:
    'No se pudieron cargar los datos de facturación de esta propiedad. Revisa tu conexión y vuelve a intentarlo.',
  passFees: 'El cliente paga',
  rememberFailed:
    'No se pudo guardar cómo recibe sus facturas esta propiedad, así que no se envió nada. Vuelve a intentarlo.',
  removeEmail: 'Quitar correo',
  removePhone: 'Quitar teléfono',
  sameAsClient: 'Igual que el cliente',
};
