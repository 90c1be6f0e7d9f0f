import { LeagueSpartan_700Bold } from '@expo-google-fonts/league-spartan/700Bold';
import { type ReactNode, useEffect, useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { Colors, Fonts, Spacing } from '@/app/ui/theme';
import { hydrateLanguage } from '@/i18n/language';
import { loadFonts } from '@/platform/fonts';
import { sitePage } from '@/platform/sitePage';
import { setSpokenLanguage } from '@/platform/spokenLanguage';

/** What a client's page stands in: one column, on a phone and on a desktop. It needs no session. */
export function SiteFrame({ children }: { children: ReactNode }) {
  const [isReady, setIsReady] = useState(false);
  useEffect(() => {
    sitePage.printWhole();
    const language = hydrateLanguage().then(setSpokenLanguage);
    void Promise.all([language, loadFonts({ [Fonts.bold]: LeagueSpartan_700Bold })]).then(() =>
      setIsReady(true),
    );
  }, []);
  return (
    <ScrollView style={styles.canvas} contentContainerStyle={styles.content}>
      <View role="main" style={styles.column}>
        {isReady && children}
      </View>
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  canvas: { backgroundColor: Colors.bgCanvas },
  content: { flexGrow: 1, alignItems: 'center', padding: Spacing.md },
  column: { flexGrow: 1, width: '100%', maxWidth: 720, gap: Spacing.md },
});
