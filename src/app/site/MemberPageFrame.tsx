import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { t } from '@/i18n/messages';
import { sitePage } from '@/platform/sitePage';
import { Button } from '../ui/Button';
import { Logo } from '../ui/Logo';
import { useTextStyles } from '../ui/textStyles';
import { Spacing } from '../ui/theme';
import { Paper } from './Paper';
import { SiteColumn } from './SiteColumn';

/** A page of the web site for a signed-in member, without the app's header and menu. */
export function MemberPageFrame({ title, children }: { title: string; children: ReactNode }) {
  const texts = useTextStyles();
  return (
    <SiteColumn>
      <View style={styles.page}>
        <Logo />
        <Paper>
          <Text role="heading" aria-level={1} style={texts.heading}>
            {title}
          </Text>
          {children}
        </Paper>
        <Button
          variant="quiet"
          label={t('phase8.home')}
          // Loads the app anew, so that it chooses the first screen again: for an owner without a business, that is the
          // setup.
          onPress={() => sitePage.goTo('/')}
        />
      </View>
    </SiteColumn>
  );
}

const styles = StyleSheet.create({
  page: { alignSelf: 'center', width: '100%', maxWidth: 460, gap: Spacing.md },
});
