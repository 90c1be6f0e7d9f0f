/*
 * Puts a contract's standing into words in the contract's language, with a tone for the banner.
 * The signature line is separate, because the page's footer needs it without the rest.
 */
import { t } from '@/i18n/messages';
import { formatContractDate } from '../../../../supabase/functions/_shared/contracts/format';
import type { ContractPage } from '../../../../supabase/functions/_shared/contracts/pageWire';
import type { Standing } from '../../../../supabase/functions/_shared/documents/wire';

/** "Accepted on March 2, 2026 by Gil Park." Empty until the client accepts. */
export const signatureText = ({ signature, language }: ContractPage): string =>
  signature
    ? t('contractPage.signed', {
        date: formatContractDate(signature.day, language),
        name: signature.name,
      })
    : '';

/** The contract's state, for the banner at the top of the client's page. */
export function bannerOf(page: ContractPage): Standing {
  const { standing, seller, language, canCancelUntil, endDay } = page;
  const inWords = (day: string | null) => (day ? formatContractDate(day, language) : '');
  const date = inWords(endDay);
  // Null when the client can't cancel any more; `withDeadline` then drops it, so no stray space is
  // left.
  const deadline = canCancelUntil && t('contractPage.canCancelUntil', { date: inWords(canCancelUntil) });
  const withDeadline = (text: string) => [text, deadline].filter(Boolean).join(' ');
  // Has no default: with the declared return type, TypeScript's strict checks report a standing
  // that is added but not handled here.
  switch (standing) {
    case 'open':
      return { tone: 'plain', text: t('contractPage.open', { seller }) };
    case 'signed':
      return { tone: 'good', text: withDeadline(signatureText(page)) };
    case 'cancelled':
      return { tone: 'warning', text: t('contractPage.cancelled', { date }) };
    case 'withdrawn':
      return { tone: 'warning', text: t('contractPage.withdrawn', { seller }) };
    case 'ended':
      // Without an end day, a wording that needs no date is used. The deadline may follow either
      // one.
      return {
        tone: 'warning',
        text: withDeadline(t(date ? 'contractPage.ended' : 'contractPage.endedByNotice', { seller, date })),
      };
  }
}
