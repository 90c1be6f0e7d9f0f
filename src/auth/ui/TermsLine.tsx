import { StyleSheet, Text } from 'react-native';
import { boldText, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { openSitePage } from '../openSitePage';

export function TermsLine() {
  const styles = useThemedStyles(makeStyles);
  const link = (label: string, path: string) => (
    <Text role="link" onPress={() => void openSitePage(path)} style={styles.link}>
      {/* On one line, as the lines lie far apart. */}
      {label.replaceAll(' ', '\u00A0')}
    </Text>
  );
  return (
    <Text style={styles.line}>
      {t('auth.termsPrefix')}
      {link(t('auth.termsLink'), '/terms')}
      {t('auth.termsAnd')}
      {link(t('auth.privacyLink'), '/privacy')}
      {t('auth.termsSuffix')}
    </Text>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    // High enough to tap each link.
    line: { fontSize: 15, lineHeight: 32, textAlign: 'center', color: colors.textSecondary },
    link: { ...boldText(15), lineHeight: 32, color: colors.primary },
  });
