import { LeagueSpartan_700Bold } from '@expo-google-fonts/league-spartan/700Bold';
import { type ReactNode, useEffect, useState } from 'react';
import { Fonts } from '@/app/ui/theme';
import { hydrateLanguage } from '@/i18n/language';
import { loadFonts } from '@/platform/fonts';
import { sitePage } from '@/platform/sitePage';
import { setSpokenLanguage } from '@/platform/spokenLanguage';
import { SiteColumn } from './SiteColumn';

/** What a client's page stands in. It needs no session. */
export function SiteFrame({ children }: { children: ReactNode }) {
  const [isReady, setIsReady] = useState(false);
  useEffect(() => {
    sitePage.printWhole();
    const language = hydrateLanguage().then(setSpokenLanguage);
    void Promise.all([language, loadFonts({ [Fonts.bold]: LeagueSpartan_700Bold })]).then(() =>
      setIsReady(true),
    );
  }, []);
  return <SiteColumn>{isReady && children}</SiteColumn>;
}
