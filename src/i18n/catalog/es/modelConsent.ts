import type { modelConsent as english } from '../en/modelConsent';
import type { Translation } from '../translation';

export const modelConsent: Translation<typeof english> = {
  allow: 'Permitir',
  body: 'Si aceptas, enviamos esto a {company}, y su IA lo lee:\n\n• fotos y PDF de recibos y estados de cuenta, y los correos con los que reenvías recibos\n• las listas de clientes que importas, con todo lo que dicen, y los nombres y datos de contacto de tus clientes\n• tus preguntas en el chat de ayuda, con el nombre, el país y los ajustes de tu negocio\n\nSi no, las listas y los correos se leen con más errores, lo demás lo escribes tú y te responden nuestras guías. Puedes cambiarlo en los ajustes.',
  decline: 'No permitir',
  isAllowed: 'Permitida: {company}',
  isDeclined: 'Sin permitir: {company}',
  isUnused: 'Sin usar',
  row: 'IA externa',
  title: '¿Quieres que te ayude la IA de {company}?',
};
