import { useState } from 'react';
import { FlatList, StyleSheet, Text, View } from 'react-native';
import { LinkButton } from '@/app/ui/LinkButton';
import { PageSheet } from '@/app/ui/PageSheet';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { openSitePage } from '@/auth/ui/TermsLine';
import { t } from '@/i18n/messages';
import { LICENCES } from './licences';

/** What users agree to, what happens to their data, and whose work the app holds. */
export function LegalLinks() {
  const styles = useThemedStyles(makeStyles);
  const [isListOpen, setIsListOpen] = useState(false);
  return (
    <View style={styles.links}>
      <LinkButton label={t('auth.termsLink')} onPress={() => void openSitePage('/terms')} />
      <LinkButton label={t('auth.privacyLink')} onPress={() => void openSitePage('/privacy')} />
      <LinkButton label={t('settings.licences')} onPress={() => setIsListOpen(true)} />
      <PageSheet
        reachesEdge
        visible={isListOpen}
        title={t('settings.licences')}
        onClose={() => setIsListOpen(false)}
      >
        <FlatList
          data={LICENCES}
          keyExtractor={({ packages }) => packages}
          renderItem={({ item }) => (
            <>
              <Text style={styles.packages}>{item.packages}</Text>
              <Text style={styles.text}>{item.text}</Text>
            </>
          )}
          contentContainerStyle={styles.list}
        />
      </PageSheet>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    links: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', columnGap: Spacing.md },
    list: { gap: Spacing.lg, padding: Spacing.md },
    packages: { ...textStyles(colors).label, marginBottom: Spacing.xs },
    text: textStyles(colors).hint,
  });
