import type { push as english } from '../en/push';
import type { Translation } from '../translation';

export const push: Translation<typeof english> = {
  frequencyChanged: 'Algunos de tus trabajos recurrentes cambiaron de frecuencia. Revisa tus próximos días.',
  jobLine: '{client} — {service}, {date}',
  jobRemovedTitle: 'Se quitó un trabajo de tu ruta',
  matchedToInvoice: 'Emparejado con la factura #{number}',
  newJobTitle: 'Nuevo trabajo',
};
