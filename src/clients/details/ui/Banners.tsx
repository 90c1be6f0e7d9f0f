import { Pressable } from 'react-native';
import { InlineError } from '@/app/ui/InlineError';
import type { Page } from '../useClientPage';

/** Says why an action was refused. Doesn't scroll, as the refused card may be far down. */
export const Banners = ({ page: { actions } }: { page: Page }) => (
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
