import { useEffect } from 'react';
import { LinkNotFound } from '@/app/site/LinkNotFound';
import { noteOpenedLink } from '@/app/site/openedLinks';
import { PortalLink } from '@/app/site/PortalLink';
import { StatusBanner } from '@/app/site/StatusBanner';
import { t, type TextKey } from '@/i18n/messages';
import type { AutopayOutcome } from '../../../supabase/functions/_shared/cards/wire';
import type { Standing } from '../../../supabase/functions/_shared/documents/wire';

const OUTCOMES = new Map<AutopayOutcome, [tone: Standing['tone'], text: TextKey]>([
  ['saved', ['good', 'clientPage.autopaySaved']],
  ['link_closed', ['warning', 'clientPage.autopayLinkClosed']],
  ['unavailable', ['warning', 'clientPage.autopayUnavailable']],
]);

/** Tells a client that AutoPay was set up, or that the setup can't be opened. */
export function AutopayOutcomePage({ query }: { query: URLSearchParams }) {
  const link = query.get('t');
  useEffect(() => {
    if (link) void noteOpenedLink(link);
  }, [link]);
  const found = OUTCOMES.get(query.get('outcome') as AutopayOutcome);
  if (!found) return <LinkNotFound />;
  const [tone, key] = found;
  return (
    <>
      <StatusBanner standing={{ tone, text: t(key) }} />
      {query.has('portal') ? <PortalLink /> : null}
    </>
  );
}
