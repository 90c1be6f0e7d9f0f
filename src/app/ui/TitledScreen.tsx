import { useNavigation, useRoute } from '@react-navigation/native';
import type { ReactNode } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { isOperator } from '@/core/identity';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { headerHomeRoute } from '@/run/home/routes';
import { Icon } from './Icon';
import { boldText, Spacing, type ThemePalette, useTheme, useThemedStyles } from './theme';

interface Props {
  titleKey: string;
  children?: ReactNode;
}

/** A screen with its header, and a way to the settings and back. */
export function TitledScreen({ titleKey, children }: Props) {
  useLanguage();
  const colors = useTheme();
  const styles = useThemedStyles(makeStyles);
  const { top } = useSafeAreaInsets();
  const navigation = useNavigation();
  const home = headerHomeRoute(isOperator());
  const isHome = useRoute().name === home;
  return (
    <View style={[styles.screen, { paddingTop: top }]}>
      <View style={styles.header}>
        <Text role="heading" style={styles.title}>
          {t(titleKey)}
        </Text>
        <Pressable
          role="button"
          aria-label={isHome ? t('settings.title') : t('phase8.home')}
          onPress={() => navigation.navigate(isHome ? 'Settings' : home)}
          style={styles.button}
        >
          <Icon name={isHome ? 'settings-sharp' : 'home'} size={24} color={colors.textPrimary} />
        </Pressable>
      </View>
      {children}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCanvas },
    header: { flexDirection: 'row', alignItems: 'center', backgroundColor: colors.bgCard },
    title: { ...boldText(20), flex: 1, paddingHorizontal: Spacing.md, color: colors.textPrimary },
    button: { width: 48, height: 48, alignItems: 'center', justifyContent: 'center' },
  });
