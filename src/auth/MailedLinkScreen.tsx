import { type EmailOtpType, isAuthApiError } from '@supabase/supabase-js';
import { useState } from 'react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { Button } from '@/app/ui/Button';
import { DialogProvider } from '@/app/ui/dialogs/DialogProvider';
import { InlineError } from '@/app/ui/InlineError';
import { useBusy } from '@/app/ui/useOneAtATime';
import { t, type TextKey } from '@/i18n/messages';
import { friendlyAuthError, signInFailureText } from './authErrors';
import { type FollowedLink, followMailedLink, type MailedLink } from './mailedLink';
import { AuthPage } from './ui/AuthPage';

const TITLES: Partial<Record<EmailOtpType, TextKey>> = {
  signup: 'auth.confirmAddress',
  recovery: 'auth.setNewPassword',
};

interface Props {
  link: MailedLink;
  /** Called with null for a link that is too old or was used already. */
  onEnd: (followed: FollowedLink | null) => void;
}

/** Follows the link only at a tap: it works once, and some mail services open each link before its reader does. */
export const MailedLinkScreen = ({ link, onEnd }: Props) => (
  <SafeAreaProvider>
    <DialogProvider>
      <AuthPage title={t(TITLES[link.type] ?? 'auth.logInTitle')}>
        <FollowLink link={link} onEnd={onEnd} />
      </AuthPage>
    </DialogProvider>
  </SafeAreaProvider>
);

function FollowLink({ link, onEnd }: Props) {
  const [isBusy, whileBusy] = useBusy();
  const [problem, setProblem] = useState('');
  const [isClosed, setIsClosed] = useState(false);

  const follow = () =>
    whileBusy(async () => {
      setProblem('');
      try {
        const followed = await followMailedLink(link);
        if (followed) return onEnd(followed);
        setIsClosed(true);
        setProblem(t('auth.linkExpired'));
      } catch (failure) {
        setProblem(isAuthApiError(failure) ? friendlyAuthError(failure.message) : signInFailureText(failure));
      }
    });

  return (
    <>
      <InlineError variant="banner" message={problem} />
      <Button
        label={t('common.continue')}
        busy={isBusy}
        onPress={() => (isClosed ? onEnd(null) : void follow())}
      />
    </>
  );
}
