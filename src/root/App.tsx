import { LeagueSpartan_200ExtraLight } from '@expo-google-fonts/league-spartan/200ExtraLight';
import { LeagueSpartan_700Bold } from '@expo-google-fonts/league-spartan/700Bold';
import Ionicons from '@expo/vector-icons/Ionicons';
import { useCallback, useEffect, useState, useSyncExternalStore } from 'react';
import { type FollowedLink, leaveMailedLink, mailedLink } from '@/auth/mailedLink';
import { MailedLinkScreen } from '@/auth/MailedLinkScreen';
import { initRegionalClient } from '@/core/backend/client';
import { initCrashReporting } from '@/core/logging/crash';
import { catalogs } from '@/i18n/catalog/ofApp';
import { hydrateLanguage, useLanguage } from '@/i18n/language';
import { setCatalogs } from '@/i18n/messages';
import { loadFonts } from '@/platform/fonts';
import { hideSplash, holdSplash } from '@/platform/splash';
import { setSpokenLanguage } from '@/platform/spokenLanguage';
import { updates } from '@/platform/updates';
import { registerAutoTimerTask } from '@/timer/fences/task';
import { installHeadlessKeepAlive } from '@/timer/sync/headlessKeepAlive';
import { mileageBoot } from '@/utils/mileage/boot';
import { startBoot } from './boot';
import { useAppEvents } from './appEvents';
import { Frame } from './Frame';
import { loadNavigator } from './loadNavigator';
import type { Navigator } from './Navigator';
import { connectReplay } from './replaySteps';
import { useAppResume } from '@/app/resume';
import { createRoot, type Root } from './root';
import { StartFailedScreen, StartingScreen } from './Startup';
import { Fonts } from '@/app/ui/theme';

// Imported at the start, before a screen uses them: they let notices show while the app is open, remove a member's data
// at the sign-out, and note when a browser opens the page.
import '@/bankfeed/connections/connectionsData';
import '@/messaging/push/channels';
import '@/messaging/serverSms';
import '@/messaging/templates/store';
import '@/platform/restarts';
import '@/run/home/upNext/notice';

setCatalogs(catalogs);
initCrashReporting();
registerAutoTimerTask();
mileageBoot();
installHeadlessKeepAlive();
connectReplay();
holdSplash();

const LONGEST_SPLASH_MS = 5000;

export function App() {
  const language = useLanguage();
  useEffect(() => setSpokenLanguage(language), [language]);
  const [root] = useState(createRoot);
  const state = useSyncExternalStore(root.subscribe, root.get);
  const isMember = state.authGate === 'allowed';
  const hasFonts = useFonts();
  const MemberNavigator = useMemberNavigator(isMember);
  const { client, retry } = useRegionalClient();
  const { link, endLink } = useMailedLink(root);
  const isClientReady = client === 'ready' && !link;
  useAppResume(state.authGate);
  useAppEvents(root, state, isClientReady);

  useEffect(() => {
    if (hasFonts && isClientReady) return startBoot(root);
  }, [root, hasFonts, isClientReady]);

  if (client === 'failed') return <StartFailedScreen hasFonts={hasFonts} onRetry={retry} />;
  if (link && hasFonts && client === 'ready') return <MailedLinkScreen link={link} onEnd={endLink} />;
  if (isMember && MemberNavigator === null) {
    return <StartFailedScreen hasFonts={hasFonts} onRetry={updates.reload} />;
  }
  if (!hasFonts || !isClientReady || state.authGate === 'booting' || (isMember && !MemberNavigator)) {
    return <StartingScreen hasFonts={hasFonts} />;
  }
  return <Frame root={root} state={state} MemberNavigator={MemberNavigator} />;
}

function useRegionalClient() {
  const [client, setClient] = useState<'starting' | 'ready' | 'failed'>('starting');
  const start = useCallback(
    () =>
      Promise.all([initRegionalClient(), hydrateLanguage()]).then(
        () => setClient('ready'),
        () => setClient('failed'),
      ),
    [],
  );
  useEffect(() => void start(), [start]);

  function retry(): void {
    setClient('starting');
    void start();
  }
  return { client, retry };
}

/** A link from a mail is handled before all else, as it may sign somebody in. */
function useMailedLink(root: Root) {
  const [link, setLink] = useState(mailedLink);
  function endLink(followed: FollowedLink | null): void {
    leaveMailedLink();
    if (followed) root.set({ passwordChangePending: followed.isForNewPassword, newcomer: followed.newcomer });
    setLink(null);
  }
  return { link, endLink };
}

/**
 * Loads the members' screens while people sign in, and tries again after the sign-in. Returns null if that fails too.
 * Icons come first, or they would leave holes in these screens.
 */
function useMemberNavigator(isMember: boolean) {
  const [MemberNavigator, setMemberNavigator] = useState<typeof Navigator | null>();
  useEffect(() => {
    void loadFonts(Ionicons.font)
      .then(loadNavigator)
      .then(
        (loaded) => setMemberNavigator(() => loaded),
        () => isMember && setMemberNavigator(null),
      );
  }, [isMember]);
  return MemberNavigator;
}

/** Returns true once the fonts of texts have loaded, or failed to. Then hides the splash screen within five seconds. */
function useFonts(): boolean {
  const [hasFonts, setHasFonts] = useState(false);
  useEffect(() => {
    const faces = { [Fonts.bold]: LeagueSpartan_700Bold, [Fonts.light]: LeagueSpartan_200ExtraLight };
    void loadFonts(faces).then(() => setHasFonts(true));
  }, []);
  useEffect(() => {
    if (!hasFonts) return;
    const timer = setTimeout(hideSplash, LONGEST_SPLASH_MS);
    return () => clearTimeout(timer);
  }, [hasFonts]);
  return hasFonts;
}
