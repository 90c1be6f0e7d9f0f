import type { phaseB2 as english } from '../en/groupMessages';
import type { Translation } from '../translation';

export const phaseB2: Translation<typeof english> = {
  addAddress: 'Agregar dirección',
  addEmail: 'Agregar correo',
  addPhone: 'Agregar teléfono',
  addPhoneToContinue: 'Agrega un teléfono para continuar',
  andMore: 'y {count} más',
  andMoreVisits: 'y {count} visitas más',
  bookingDetail: '{service} · {date} · aprox. {eta}',
  bookingEmailHeadline: {
    one: 'Enviar {count} aviso de reserva por correo a {clients}',
    other: 'Enviar {count} avisos de reserva por correo a {clients}',
  },
  bookingNote: 'Tu nota: {note}',
  bookingNotQueued: {
    one: '{count} correo de reserva no va a salir. Revisa la visita y el contacto antes de volver a intentarlo.',
    other:
      '{count} correos de reserva no van a salir. Revisa las visitas y los contactos antes de volver a intentarlo.',
  },
  bookingQueueUnknown: {
    one: 'No se confirmó el envío de {count} correo de reserva. Revisa Mensajes antes de volver a intentarlo.',
    other:
      'No se confirmó el envío de {count} correos de reserva. Revisa Mensajes antes de volver a intentarlo.',
  },
  bookingRecentlyNotified: {
    one: '{count} visita se avisó hace poco. No se le envía otro correo.',
    other: '{count} visitas se avisaron hace poco. No se les envía otro correo.',
  },
  bookingServerCopy: 'Cada correo de reserva incluye los datos de su visita en Tavrel.',
  bookingVisit: '{name}: {service}, {date}, aprox. {eta}',
  callClient: 'Llamar al cliente',
  callFailed: 'No se pudo abrir la app de teléfono. Vuelve a intentarlo.',
  clientCount: {
    one: '{count} cliente',
    other: '{count} clientes',
  },
  confirmBookingEmails: {
    one: '¿Enviar ahora {count} correo de reserva a {clients}?',
    other: '¿Enviar ahora {count} correos de reserva separados a {clients}?',
  },
  confirmEmail: '¿Enviar este correo a {count} clientes ahora?',
  confirmOpenTexts: 'Sí, abrir {count} mensajes',
  confirmSend: 'Sí, enviar a {count}',
  confirmSendTitle: '¿Enviar este mensaje?',
  confirmTexts: '¿Abrir un mensaje para cada uno de estos {count} clientes?',
  deselectAll: 'Quitar todos',
  emailClients: {
    one: 'Enviar correo a {count} cliente',
    other: 'Enviar correo a {count} clientes',
  },
  lifetimeValue: 'TOTAL GANADO',
  matchedAddress: 'Dirección: {address}',
  matchedBillingEmail: 'Correo para facturas: {email}',
  matchedEmail: 'Correo: {email}',
  matchedPhone: 'Teléfono: {phone}',
  missingCount: {
    one: 'A {count} cliente le falta: {kind}',
    other: 'A {count} clientes les falta: {kind}',
  },
  notifyDate: 'Avisar a los clientes del {date}',
  notIncluded: {
    one: '{count} cliente queda fuera porque no se le puede contactar',
    other: '{count} clientes quedan fuera porque no se les puede contactar',
  },
  notReachableCount: 'Sin contactar: {count}',
  openedCount: 'Mensajes abiertos: {count}',
  openTextMany: 'Abrir mensajes para {count} clientes',
  openTextOne: 'Abrir mensaje para {name}',
  outstanding: 'POR COBRAR',
  queuedCount: {
    one: '{count} correo por salir',
    other: '{count} correos por salir',
  },
  queueOutcomeUnknown: 'No se sabe si el envío quedó listo. Revisa Mensajes antes de volver a intentarlo.',
  reachableCount: 'Pueden recibirlo: {count}',
  refresh: 'Actualizar',
  selectAll: 'Marcar todos',
  sendBookingEmails: {
    one: 'Enviar {count} correo de reserva',
    other: 'Enviar {count} correos de reserva',
  },
  sendToClients: {
    one: 'Enviar a {count} cliente',
    other: 'Enviar a {count} clientes',
  },
  showingFirst: 'Se muestran los primeros 100 de {count}. Busca para encontrar a otro cliente.',
  textClients: {
    one: 'Enviar mensaje a {count} cliente',
    other: 'Enviar mensaje a {count} clientes',
  },
};
