import { LeagueSpartan_700Bold } from '@expo-google-fonts/league-spartan/700Bold';
import { FontDisplay } from 'expo-font';
import { type ComponentProps, useEffect, useState } from 'react';
import { Loading } from '@/app/ui/Loading';
import { Fonts } from '@/app/ui/theme';
import { hydrateLanguage } from '@/i18n/language';
import { loadFonts } from '@/platform/fonts';
import { sitePage } from '@/platform/sitePage';
import { setSpokenLanguage } from '@/platform/spokenLanguage';
import { SiteColumn } from './SiteColumn';

/** The frame of the site's pages that open without an account. */
export function SiteFrame({ isWide, children }: ComponentProps<typeof SiteColumn>) {
  const [isReady, setIsReady] = useState(false);
  useEffect(() => {
    sitePage.printWhole();
    // The system's font shows until this one is loaded.
    void loadFonts({ [Fonts.bold]: { uri: LeagueSpartan_700Bold, display: FontDisplay.SWAP } });
    void hydrateLanguage().then((language) => {
      setSpokenLanguage(language);
      setIsReady(true);
    });
  }, []);
  return <SiteColumn isWide={isWide}>{isReady ? children : <Loading />}</SiteColumn>;
}
