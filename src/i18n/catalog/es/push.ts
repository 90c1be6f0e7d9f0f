import type { push as english } from '../en/push';
import type { Translation } from '../translation';

export const push: Translation<typeof english> = {
  jobLine: '{client} — {service}, {date}',
  jobRemovedTitle: 'Se quitó un trabajo de tu ruta',
  newJobTitle: 'Nuevo trabajo',
};
