import type { upNext as english } from '../en/upNext';
import type { Translation } from '../translation';

export const upNext: Translation<typeof english> = {
  channelName: 'Lo que sigue',
  fallbackBody: 'Tu próximo trabajo',
  privateBody: 'Abre Tavrel para ver tu próxima parada',
  title: 'Lo que sigue',
};
