import { SITE_VISIT } from '../../../../supabase/functions/_shared/templates/standard.ts';
import type { siteVisit as english } from '../en/siteVisit';
import type { Translation } from '../translation';

export const siteVisit: Translation<typeof english> = {
  bookSub: 'Primero la visita, luego la cotización.',
  bookTitle: 'Agendar visita para cotizar',
  dbNotABooking:
    'Una visita para cotizar no puede ser también el trabajo de una cotización aceptada. Agenda ese trabajo aparte.',
  dbNotBillable: 'Una visita para cotizar nunca se factura ni se cobra. Mejor termina la cotización.',
  dbOneOff: 'Una visita para cotizar es una sola visita. Agenda aparte el trabajo cotizado.',
  dbQuoteInvalid:
    'La cotización de esta visita no está disponible. Actualiza Cotizaciones y vuelve a intentarlo.',
  doneBody: 'Visita agendada: {when}. La cotización está guardada en Cotizaciones › {section}.',
  doneTitle: 'Visita para cotizar agendada',
  doneToast: 'Visita lista. Ya puedes terminar la cotización en Cotizaciones.',
  finishPromptBody: '¿Ponerle precio a la cotización de {name} y enviarla ahora?',
  finishPromptTitle: 'Visita lista',
  finishQuote: 'Terminar la cotización',
  headerTitle: 'Agendar visita para cotizar',
  jobNote: 'Visita para la cotización #{number}',
  keepVisit: 'Conservar la visita',
  later: 'Después',
  minutes: '{minutes} min',
  needsConnection: 'Para guardar la cotización necesitas conexión. Vuelve a intentarlo cuando tengas señal.',
  quoteGone: 'La cotización de esta visita se quitó.',
  quoteLabelAfter: 'Visitado el {date}, lista para enviar',
  quoteLabelBefore: 'Visita para cotizar: {date}',
  quoteLoadFailed: 'No se pudo abrir la cotización. Revisa tu conexión y vuelve a intentarlo.',
  removeBoth: 'Quitar las dos',
  removeVisitBody: '¿Quitar también la visita del {date}?',
  removeVisitTitle: '¿Quitar también la visita?',
  sendSub: 'Envía la cotización sin visita.',
  sendTitle: 'Enviarla ahora',
  serviceName: SITE_VISIT.es,
  stepTitle: '¿Agendar antes una visita?',
  tag: 'Visita para cotizar',
  visited: 'Visitado',
  visitLength: 'Duración de la visita',
  visitRemoveFailed: 'La cotización se quitó, pero la visita no se pudo quitar. Elimínala desde la ruta.',
};
