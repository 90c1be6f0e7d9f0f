import type { ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { isOperator } from '@/core/identity';
import { t } from '@/i18n/messages';
import { openScreen } from '../navigation/ref';
import { headerHomeRoute } from '../navigation/routes';
import { Button } from '../ui/Button';
import { Logo } from '../ui/Logo';
import { textStyles } from '../ui/textStyles';
import { Radius, Shadows, Spacing, type ThemePalette, useThemedStyles } from '../ui/theme';
import { SiteColumn } from './SiteColumn';

/** A page of the web site for a signed-in member, without the app's header and menu. */
export function MemberPage({ title, children }: { title: string; children: ReactNode }) {
  const styles = useThemedStyles(makeStyles);
  return (
    <SiteColumn>
      <View style={styles.page}>
        <Logo />
        <View style={styles.paper}>
          <Text role="heading" aria-level={1} style={styles.title}>
            {title}
          </Text>
          {children}
        </View>
        <Button
          variant="quiet"
          label={t('phase8.home')}
          onPress={() => openScreen(headerHomeRoute(isOperator()))}
        />
      </View>
    </SiteColumn>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    page: { alignSelf: 'center', width: '100%', maxWidth: 460, gap: Spacing.md },
    paper: {
      gap: Spacing.md,
      padding: Spacing.lg,
      borderRadius: Radius.lg,
      backgroundColor: colors.bgCard,
      ...Shadows.card,
    },
    title: textStyles(colors).heading,
  });
