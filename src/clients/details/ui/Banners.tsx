import { Pressable } from 'react-native';
import { InlineError } from '@/app/ui/InlineError';
import type { ClientPage } from '../useClientPage';

/** Says why an action was refused. Stays in view, as the tapped card may be far down the page. */
export const Banners = ({ page: { actions } }: { page: ClientPage }) => (
  <>
    <Banner text={actions.autopayPauseBanner} onClear={() => actions.setAutopayPauseBanner(null)} />
    <Banner text={actions.paymentRevertBanner} onClear={() => actions.setPaymentRevertBanner(null)} />
  </>
);

const Banner = ({ text, onClear }: { text: string | null; onClear: () => void }) =>
  text ? (
    <Pressable role="button" aria-label={text} onPress={onClear}>
      <InlineError variant="banner" message={text} />
    </Pressable>
  ) : null;
