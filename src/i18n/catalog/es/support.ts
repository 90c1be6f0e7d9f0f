import type { support as english } from '../en/support';
import type { Translation } from '../translation';

export const support: Translation<typeof english> = {
  assistantWelcome:
    '¡Hola! Estoy aquí por si necesitas ayuda con lo que sea. Si no puedo resolverlo, toca Hablar con una persona para escribirle al equipo de Tavrel.\n\n¿Qué necesitas?',
  attachNote: 'Tu chat con el asistente va con este mensaje.',
  attachRemove: 'No adjuntar el chat con el asistente',
  contactSupportNew: 'Escribir a soporte (respuesta nueva)',
  failed: 'No se pudo enviar. Toca para reintentar.',
  intro:
    'Deja un mensaje. Puedes cerrar esto y seguir trabajando. Te llegará una notificación cuando respondamos.',
  labelSupport: 'Soporte de Tavrel',
  loadFailed: 'No se pudieron cargar tus mensajes.',
  offerLine:
    'Esto no lo puedo resolver desde aquí. Toca Hablar con una persona para enviarle este chat al equipo de Tavrel.',
  placeholder: '¿En qué te ayudamos?',
  placeholderFollowUp: 'Escribe un mensaje...',
  sending: 'Enviando...',
  sent: 'Enviado',
  sortedNote: 'Marcado como resuelto. Escribe otra vez cuando quieras.',
  tabAssistant: 'Asistente',
  tabSupport: 'Soporte',
  tabUnread: 'Respuesta nueva',
  talkToHuman: 'Hablar con una persona',
};
