/*
 * Joins the names of the payer's known clients with commas, with a general text for unnamed ones.
 */
import { t } from '@/i18n/messages';
import type { WhoPaidChoices } from './choices';

export const payersText = ({ payerClients }: WhoPaidChoices): string =>
  payerClients.map(({ name }) => name || t('client.unnamedClient')).join(', ');
