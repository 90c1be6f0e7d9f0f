import { t } from '@/i18n/messages';
import { openSMS } from '@/messaging/handOff';
import type { HomeScope } from '../scope';
import type { HomeJob } from '../types';

export async function messageClient({ toasts }: HomeScope, job: HomeJob): Promise<void> {
  if (job.phone) await openSMS(job.phone, '', '', job.preferWhatsApp);
  else toasts.showToast(t('jobCard.noPhoneBody'));
}
