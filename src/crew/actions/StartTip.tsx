import { Pressable } from 'react-native';
import { InlineError } from '@/app/ui/InlineError';
import { t } from '@/i18n/messages';
import type { CrewActions } from './useCrewActions';

/** At the first Start, explains when to tap Start and Done. A tap hides the tip. */
export function StartTip({ actions: { isTipShown, hideTip } }: { actions: CrewActions }) {
  if (!isTipShown) return null;
  const tip = t('crew.onSiteTrackingTip');
  return (
    <Pressable role="button" aria-label={tip} onPress={hideTip}>
      <InlineError variant="banner" message={tip} />
    </Pressable>
  );
}
