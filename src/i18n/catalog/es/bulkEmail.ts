import type { bulkEmail as english } from '../en/bulkEmail';
import type { Translation } from '../translation';

export const bulkEmail: Translation<typeof english> = {
  title: 'Correo en grupo',
};
