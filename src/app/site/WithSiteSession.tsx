import { type ReactNode, useEffect, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { suggestEmailCorrection } from '@/app/ui/emailCorrection';
import { EmailSuggestion } from '@/app/ui/EmailSuggestion';
import { EmailField } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { LinkButton } from '@/app/ui/LinkButton';
import { Loading } from '@/app/ui/Loading';
import { Logo } from '@/app/ui/Logo';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useBusy } from '@/app/ui/useOneAtATime';
import { t, type TextKey } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';
import type { SitePageName } from '../../../supabase/functions/site-sign-in/wire';
import { Paper } from './Paper';
import { requestSignInLink, type AskOutcome, redeemSignInLink } from './siteSession';
import { useSiteSession } from './useSiteSession';

const WORDS: Record<SitePageName, { title: TextKey; hint: TextKey; inVain: TextKey }> = {
  portal: {
    title: 'siteSignIn.portalTitle',
    hint: 'siteSignIn.portalHint',
    inVain: 'siteSignIn.portalInVain',
  },
  accountant: {
    title: 'siteSignIn.accountantTitle',
    hint: 'siteSignIn.accountantHint',
    inVain: 'siteSignIn.spamHint',
  },
};

interface Props {
  page: SitePageName;
  query: URLSearchParams;
  /** Call `onEnded` when the backend doesn't know the session any more. */
  children: (session: string, onEnded: () => void) => ReactNode;
}

/** Shows a page to people who have signed in by a mailed link, and a sign-in form to others. */
export function WithSiteSession({ page, query, children }: Props) {
  const { session, begin, end } = useSiteSession();
  const [key, setKey] = useState(query.get('key'));
  const texts = useTextStyles();
  const title = t(WORDS[page].title);

  useEffect(() => sitePage.setTitle(`${title} · Tavrel`), [title]);

  /** Removes the used link from the address, so that a reload or Back doesn't open it again. */
  function leaveLink(): void {
    setKey(null);
    sitePage.rename(`/${page}`);
  }

  if (session === undefined) return <Loading />;
  if (session && !key) {
    const onEnded = () => end(session);
    return (
      <>
        <View style={styles.head}>
          <Logo />
          <LinkButton label={t('siteSignIn.signOut')} onPress={onEnded} />
        </View>
        {children(session, onEnded)}
      </>
    );
  }
  return (
    <View style={styles.door}>
      <View style={styles.head}>
        <Logo />
      </View>
      <Paper>
        <Text role="heading" aria-level={1} style={texts.heading}>
          {title}
        </Text>
        {key ? (
          <FollowLink
            linkKey={key}
            isSignedIn={!!session}
            onOpened={(opened) => {
              begin(opened);
              leaveLink();
            }}
            onLeave={leaveLink}
          />
        ) : (
          <AskForLink page={page} />
        )}
      </Paper>
    </View>
  );
}

interface FollowProps {
  linkKey: string;
  isSignedIn: boolean;
  onOpened: (session: string) => void;
  onLeave: () => void;
}

/** Opens the link only at a tap: it works once, and some mail services open each link before its reader does. */
function FollowLink({ linkKey, isSignedIn, onOpened, onLeave }: FollowProps) {
  const texts = useTextStyles();
  const [isBusy, whileBusy] = useBusy();
  const [problem, setProblem] = useState('');
  const [isClosed, setIsClosed] = useState(false);

  const follow = () =>
    whileBusy(async () => {
      setProblem('');
      try {
        const session = await redeemSignInLink(linkKey);
        if (session) onOpened(session);
        // The link no longer works, but the reader is still signed in.
        else if (isSignedIn) onLeave();
        else setIsClosed(true);
      } catch {
        setProblem(t('siteSignIn.signInFailed'));
      }
    });

  if (isClosed)
    return (
      <>
        <Text role="alert" style={texts.body}>
          {t('siteSignIn.linkClosed')}
        </Text>
        <Button label={t('siteSignIn.newLink')} onPress={onLeave} />
      </>
    );
  return (
    <>
      <Text style={texts.quiet}>{t('siteSignIn.stayHint')}</Text>
      <InlineError message={problem} />
      <Button label={t('siteSignIn.signIn')} busy={isBusy} onPress={() => void follow()} />
    </>
  );
}

const PROBLEMS = {
  wrong_address: 'siteSignIn.wrongAddress',
  too_many: 'siteSignIn.tooMany',
  unsent: 'siteSignIn.unsent',
} as const;

function AskForLink({ page }: { page: SitePageName }) {
  const texts = useTextStyles();
  const [email, setEmail] = useState('');
  const [outcome, setOutcome] = useState<AskOutcome | 'unsent'>();
  const [isBusy, whileBusy] = useBusy();
  const suggestion = suggestEmailCorrection(email);

  const ask = () =>
    whileBusy(async () => {
      if (!email.trim()) return;
      setOutcome(undefined);
      setOutcome(await requestSignInLink(email, page).catch(() => 'unsent'));
    });

  if (outcome === 'asked' || outcome === 'partly')
    return (
      <>
        <Text role="status" style={texts.body}>
          {t('siteSignIn.sent', { email: email.trim() })}
        </Text>
        <Text style={texts.quiet}>
          {t(outcome === 'partly' ? 'siteSignIn.sentPartly' : WORDS[page].inVain)}
        </Text>
        <Button variant="quiet" label={t('siteSignIn.askAgain')} onPress={() => setOutcome(undefined)} />
      </>
    );
  return (
    <>
      <Text style={texts.quiet}>{t(WORDS[page].hint)}</Text>
      <EmailField
        label={t('siteSignIn.email')}
        value={email}
        onChangeText={setEmail}
        enterKeyHint="send"
        onSubmitEditing={() => void ask()}
      />
      {suggestion ? <EmailSuggestion suggestion={suggestion} onAccept={() => setEmail(suggestion)} /> : null}
      <InlineError message={outcome && t(PROBLEMS[outcome])} />
      <Button
        label={t('siteSignIn.sendLink')}
        busy={isBusy}
        disabled={!email.trim()}
        onPress={() => void ask()}
      />
    </>
  );
}

const styles = StyleSheet.create({
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', minHeight: 48 },
  door: { alignSelf: 'center', width: '100%', maxWidth: 460, gap: Spacing.md },
});
