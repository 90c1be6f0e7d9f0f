import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Paper } from '@/app/site/Paper';
import { Button } from '@/app/ui/Button';
import { Logo } from '@/app/ui/Logo';
import { Section } from '@/app/ui/Section';
import { useTextStyles } from '@/app/ui/textStyles';
import { Spacing } from '@/app/ui/theme';
import { t } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';

/**
 * Tells anybody how to delete an account. Google Play requires such a page, which also helps people who have removed
 * the app.
 */
export function DeletionGuide() {
  const texts = useTextStyles();
  const title = t('deletionGuide.title');
  useEffect(() => sitePage.setTitle(title), [title]);
  return (
    <View style={styles.page}>
      <Logo />
      <Paper>
        <Text role="heading" aria-level={1} style={texts.heading}>
          {title}
        </Text>
        <Text style={texts.body}>{t('deletionGuide.inApp')}</Text>
        <Text style={texts.body}>{t('deletionGuide.withoutApp')}</Text>
        <Button label={t('deletionGuide.signIn')} onPress={() => sitePage.goTo('/account/delete')} />
        <Section title={t('deletionGuide.goes')}>
          <Text style={texts.body}>{t('deletionGuide.goesOwner')}</Text>
          <Text style={texts.body}>{t('deletionGuide.goesMember')}</Text>
        </Section>
        <Section title={t('deletionGuide.stays')}>
          <Text style={texts.body}>{t('deletionGuide.staysPayments')}</Text>
        </Section>
      </Paper>
    </View>
  );
}

const styles = StyleSheet.create({
  page: { alignSelf: 'center', width: '100%', maxWidth: 460, gap: Spacing.md },
});
