import { LeagueSpartan_700Bold } from '@expo-google-fonts/league-spartan/700Bold';
import { type ComponentProps, useEffect, useState } from 'react';
import { Fonts } from '@/app/ui/theme';
import { hydrateLanguage } from '@/i18n/language';
import { loadFonts } from '@/platform/fonts';
import { sitePage } from '@/platform/sitePage';
import { setSpokenLanguage } from '@/platform/spokenLanguage';
import { SiteColumn } from './SiteColumn';

/** What a page of our site stands in. It needs no session of the app. */
export function SiteFrame({ isWide, children }: ComponentProps<typeof SiteColumn>) {
  const [isReady, setIsReady] = useState(false);
  useEffect(() => {
    sitePage.printWhole();
    const language = hydrateLanguage().then(setSpokenLanguage);
    void Promise.all([language, loadFonts({ [Fonts.bold]: LeagueSpartan_700Bold })]).then(() =>
      setIsReady(true),
    );
  }, []);
  return <SiteColumn isWide={isWide}>{isReady && children}</SiteColumn>;
}
