import { type ComponentType, useEffect, useRef, useState } from 'react';
import { ScrollView, type ScrollViewInstance, StyleSheet, View } from 'react-native';
import { AppHeader } from '@/app/header/AppHeader';
import type { ScreenProps } from '@/app/navigation/routes';
import { LanguagePicker } from '@/app/ui/LanguagePicker';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { toastError } from '@/core/dialogs';
import { t, type TextKey } from '@/i18n/messages';
import { AppearanceSetting } from '@/settings/AppearanceSetting';
import { Overview, type SectionName } from './Overview';
import { SupportRows } from './SupportRows';

const SECTIONS: Record<SectionName, { titleKey: TextKey; Section: ComponentType }> = {
  language: { titleKey: 'settings.language', Section: LanguagePicker },
  appearance: { titleKey: 'phase10.appearance', Section: AppearanceSetting },
  support: { titleKey: 'settings.supportFeedback', Section: SupportRows },
};

const LIST = { titleKey: 'settings.title', Section: undefined } as const;

const isSection = (name?: string): name is SectionName => !!name && Object.hasOwn(SECTIONS, name);

/**
 * The settings of crew and office members. Each section is its own screen, so that the phone's Back returns to the
 * list.
 */
export function OperatorSettingsScreen({ navigation, route }: ScreenProps<'Settings'>) {
  const styles = useThemedStyles(makeStyles);
  const list = useRef<ScrollViewInstance>(null);
  const [isRestarting, setIsRestarting] = useState(false);
  const name = route.params?.section;
  const { titleKey, Section } = isSection(name) ? SECTIONS[name] : LIST;

  // Links to business settings also open this screen, which doesn't have them.
  const isForOwner = !!name && !isSection(name);
  useEffect(() => {
    if (!isForOwner) return;
    toastError(t('settings.adminOnlyBody'));
    navigation.goBack();
  }, [isForOwner, navigation]);

  function open(section: SectionName): void {
    navigation.push('Settings', { section });
    list.current?.scrollTo({ y: 0, animated: false });
  }

  return (
    <View style={styles.screen}>
      <AppHeader title={t(titleKey)} showBack={!!Section} />
      <ScrollView ref={list} style={isRestarting && styles.resting} contentContainerStyle={styles.list}>
        {Section ? (
          <Section />
        ) : (
          <Overview
            onOpen={open}
            onChangePassword={() => navigation.navigate('ResetPassword')}
            onRestarting={setIsRestarting}
          />
        )}
      </ScrollView>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCanvas },
    resting: { pointerEvents: 'none' },
    list: { gap: Spacing.lg, padding: Spacing.md },
  });
