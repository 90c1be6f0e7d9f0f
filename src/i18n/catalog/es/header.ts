import type { header as english } from '../en/header';
import type { Translation } from '../translation';

export const header: Translation<typeof english> = {
  help: 'Ayuda',
};
