import type { phase4 as english } from '../en/quoteTerms';
import type { Translation } from '../translation';

export const phase4: Translation<typeof english> = {
  lengthRequired: 'Escribe cuántos minutos toma este trabajo.',
  otherJobChanges: 'Fecha, repetición, fotos y más',
  quoteSignatureSetting: 'Pedir al cliente que escriba su nombre para aceptar',
  quoteTermsHint: 'Se agregan a cada cotización nueva. Puedes cambiarlos antes de enviar.',
  quoteTermsPlaceholder: 'Escribe los términos que el cliente debe ver en una cotización',
  quoteTermsTitle: 'Términos de tus cotizaciones',
  termsSaved: 'Términos guardados.',
  termsSaveFailed: 'No se pudieron guardar los términos. Vuelve a intentarlo.',
  termsUnavailable: 'Los términos de cotización aún no están disponibles en esta región.',
  zeroQuoteConfirm: '¿Enviar o guardar esta cotización de {symbol}0?',
  zeroQuoteTitle: 'Sin precio',
  zeroQuoteYes: 'Sí, {symbol}0',
};
