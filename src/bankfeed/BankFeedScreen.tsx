/*
 * Sorts links to the bank feed into four outcomes: the Australian sample, the bank feed content, a
 * move to the payments tab, or a step back for members who may not see it. The Australian sample
 * is decided first, during render. Everything else goes through the gate, whose effect does the
 * navigating.
 */
import { useEffect } from 'react';
import { canSeeBankFeedSample, canSeeBankFeedWalkthrough } from '@/app/capabilities';
import { TitledScreen } from '@/app/header/TitledScreen';
import type { ScreenProps } from '@/app/navigation/routes';
import { getCachedUserId } from '@/core/identity';
import { useOfficePermissions } from '@/core/permissions';
import { BankFeedContent } from './BankFeedContent';
import { isAuBankFeeds } from '@/app/bankFeedRegion';
import { AuBankFeedSample } from './samples/AuBankFeedSample';
import { SAMPLE_FOCUS } from './samples/tour/useSampleNotification';

type Props = ScreenProps<'BankFeed'>;

const MAX_FOCUS_LENGTH = 100;

/** Only links to the sample stay on this screen. All other links to the bank feed lead on to the payments tab. */
export function BankFeedScreen(props: Props) {
  const userId = getCachedUserId();
  const isSample = props.route.params?.entry === 'sample';
  // The key gives another user a fresh sample, with no state carried over.
  if (isSample && isAuBankFeeds() && canSeeBankFeedSample(userId)) return <AuBankFeedSample key={userId} />;
  return <BankFeedGate {...props} />;
}

function BankFeedGate({ navigation, route }: Props) {
  const { entry, focus } = route.params ?? {};
  const { seeFinances } = useOfficePermissions();
  const leadsOn = entry !== 'sample' && focus !== SAMPLE_FOCUS;
  const mayOpen = seeFinances && canSeeBankFeedWalkthrough(getCachedUserId());

  // `replace` takes this screen off the stack, so going back from the payments tab doesn't land
  // here and get sent on again.
  useEffect(() => {
    if (leadsOn) {
      const isShort = focus && focus.length <= MAX_FOCUS_LENGTH;
      navigation.replace('JobHistory', { tab: 'payments', ...(isShort && { focus }) });
    } else if (!mayOpen && navigation.canGoBack()) {
      navigation.goBack();
    }
  }, [navigation, leadsOn, focus, mayOpen]);

  // The bare title fills the time until the effect has navigated, and stays if there is nothing to
  // go back to.
  if (leadsOn || !mayOpen) return <TitledScreen titleKey="bankFeed.title" />;
  return <BankFeedContent params={route.params} />;
}
