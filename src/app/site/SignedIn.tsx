import { type ReactNode, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '@/app/ui/Button';
import { EmailField } from '@/app/ui/Field';
import { InlineError } from '@/app/ui/InlineError';
import { LinkButton } from '@/app/ui/LinkButton';
import { Loading } from '@/app/ui/Loading';
import { Logo } from '@/app/ui/Logo';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { useLoad } from '@/app/ui/useLoad';
import { useBusy } from '@/app/ui/useOneAtATime';
import { t, type TextKey } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';
import type { SitePageName } from '../../../supabase/functions/site-sign-in/wire';
import { askForLink, endSiteSession, openLink, readSiteSession } from './siteSession';

const WORDS: Record<SitePageName, { title: TextKey; hint: TextKey }> = {
  portal: { title: 'siteSignIn.portalTitle', hint: 'siteSignIn.portalHint' },
  accountant: { title: 'siteSignIn.accountantTitle', hint: 'siteSignIn.accountantHint' },
};

interface Props {
  page: SitePageName;
  query: URLSearchParams;
  /** `onEnded` is for a session that the backend doesn't know any more. */
  children: (session: string, onEnded: () => void) => ReactNode;
}

/** Shows a page to whoever has signed in by a link to their address, and to others the way in. */
export function SignedIn({ page, query, children }: Props) {
  const { data: stored, failure } = useLoad(readSiteSession, []);
  const [opened, setOpened] = useState<string | null>();
  const [key, setKey] = useState(query.get('key'));
  const session = opened === undefined ? stored : opened;
  const texts = useTextStyles();

  function leaveLink(): void {
    setKey(null);
    sitePage.rename(`/${page}`);
  }

  if (stored === undefined && !failure) return <Loading />;
  const head = (
    <View style={styles.head}>
      <Logo />
      {session && !key ? (
        <LinkButton
          label={t('siteSignIn.signOut')}
          onPress={() => {
            setOpened(null);
            void endSiteSession(session);
          }}
        />
      ) : null}
    </View>
  );
  if (session && !key) {
    return (
      <>
        {head}
        {children(session, () => {
          setOpened(null);
          void endSiteSession(session);
        })}
      </>
    );
  }
  return (
    <>
      {head}
      <View style={styles.form}>
        <Text role="heading" style={texts.heading}>
          {t(WORDS[page].title)}
        </Text>
        {key ? (
          <FollowLink
            linkKey={key}
            onOpened={(opened) => {
              setOpened(opened);
              leaveLink();
            }}
            onOther={leaveLink}
          />
        ) : (
          <AskForLink page={page} />
        )}
      </View>
    </>
  );
}

interface FollowProps {
  linkKey: string;
  onOpened: (session: string) => void;
  onOther: () => void;
}

/** A tap, as some mail services look at each link before its reader does, and it works only once. */
function FollowLink({ linkKey, onOpened, onOther }: FollowProps) {
  const texts = useTextStyles();
  const [isBusy, whileBusy] = useBusy();
  const [problem, setProblem] = useState('');
  const [isClosed, setIsClosed] = useState(false);

  const follow = () =>
    whileBusy(async () => {
      setProblem('');
      try {
        const session = await openLink(linkKey);
        if (session) onOpened(session);
        else setIsClosed(true);
      } catch {
        setProblem(t('clientPage.loadFailed'));
      }
    });

  if (isClosed)
    return (
      <>
        <Text role="alert" style={texts.body}>
          {t('siteSignIn.linkClosed')}
        </Text>
        <Button label={t('siteSignIn.newLink')} onPress={onOther} />
      </>
    );
  return (
    <>
      <InlineError message={problem} />
      <Button label={t('siteSignIn.signIn')} busy={isBusy} onPress={() => void follow()} />
    </>
  );
}

function AskForLink({ page }: { page: SitePageName }) {
  const texts = useTextStyles();
  const [email, setEmail] = useState('');
  const [sentTo, setSentTo] = useState('');
  const [problem, setProblem] = useState('');
  const [isBusy, whileBusy] = useBusy();

  const ask = () =>
    whileBusy(async () => {
      setProblem('');
      setSentTo('');
      try {
        if (await askForLink(email, page)) setSentTo(email.trim());
        else setProblem(t('siteSignIn.notTaken'));
      } catch {
        setProblem(t('clientPage.loadFailed'));
      }
    });

  return (
    <>
      <Text style={texts.quiet}>{t(WORDS[page].hint)}</Text>
      <EmailField
        label={t('siteSignIn.email')}
        value={email}
        onChangeText={setEmail}
        onSubmitEditing={() => void ask()}
      />
      <InlineError message={problem} />
      <Button
        label={t('siteSignIn.sendLink')}
        busy={isBusy}
        disabled={!email.trim()}
        onPress={() => void ask()}
      />
      {sentTo ? (
        <Text role="status" style={texts.body}>
          {t('siteSignIn.sent', { email: sentTo })}
        </Text>
      ) : null}
    </>
  );
}

const styles = StyleSheet.create({
  head: { flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', minHeight: 48 },
  form: { alignSelf: 'center', width: '100%', maxWidth: 420, gap: Spacing.md, paddingTop: Spacing.xl },
});
