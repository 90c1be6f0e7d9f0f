import { t } from '@/i18n/messages';
import type { WhoPaidChoices } from './choices';

/** The clients for whom the payer is known to pay. */
export const payersText = ({ payerClients }: WhoPaidChoices): string =>
  payerClients.map(({ name }) => name || t('client.unnamedClient')).join(', ');
