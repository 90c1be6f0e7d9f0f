/*
 * Connects the tour's picked payment to the who-paid sheet: picking opens it, confirming passes
 * the answer to the sample, and closing sets picking back to null.
 */
import { t } from '@/i18n/messages';
import { SampleWhoPaid } from '../ui/SampleWhoPaid';
import { normalizePayer } from '../usModel';
import { usMoney } from '../usTexts';
import type { Tour } from './useTour';

export function TourWhoPaid({ tour: { sample, picking, setPicking } }: { tour: Tour }) {
  const description = picking?.description ?? '';
  // Empty when the line has no usable words; the hint then shows the raw description and the
  // switch starts off.
  const payer = normalizePayer(description);
  return (
    <SampleWhoPaid
      payment={picking}
      invoices={sample.snapshot.invoices}
      money={usMoney}
      hint={t('bankFeed.pickHint')}
      rememberHint={t('bankFeed.rememberHint', { payer: payer || description })}
      remembers={payer !== ''}
      confirmLabel={t('bankFeed.confirm')}
      onConfirm={({ id }, invoiceId, remember) => sample.confirm(id, invoiceId, remember)}
      onClose={() => setPicking(null)}
    />
  );
}
