import type { jobEnding as english } from '../en/jobEnding';
import type { Translation } from '../translation';

export const jobEnding: Translation<typeof english> = {
  channelName: 'Trabajo por terminar',
  lastBody: 'Toca para ir a casa.',
  lastTitle: 'Último trabajo: quedan unos 15 minutos',
  nextChannelName: 'Próxima parada',
  nextTitle: 'Sigue: {where}',
  stillBody: 'Si ya te fuiste, toca para revisar la hora de salida.',
  stillTitle: '¿Sigues en el lugar?',
};
