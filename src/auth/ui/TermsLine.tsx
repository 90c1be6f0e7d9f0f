import { StyleSheet, Text } from 'react-native';
import { toastError } from '@/core/dialogs';
import { boldText, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { settings } from '@/core/settings';
import { t } from '@/i18n/messages';
import { links } from '@/platform/links';

/** What the user agrees to, with links to the pages of our site. */
export function TermsLine() {
  const styles = useThemedStyles(makeStyles);
  const link = (label: string, path: string) => (
    <Text role="link" onPress={() => void openPage(path)} style={styles.link}>
      {label}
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

async function openPage(path: string): Promise<void> {
  try {
    await links.open(settings.siteUrl() + path);
  } catch {
    toastError(t('common.connectionRetry'));
  }
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    // High enough for a finger on each link.
    line: { fontSize: 15, lineHeight: 32, textAlign: 'center', color: colors.textSecondary },
    link: { ...boldText(15), lineHeight: 32, color: colors.primary },
  });
