import { useEffect } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useLanguage } from '@/i18n/language';
import { t } from '@/i18n/messages';
import { ModalLayer } from '@/platform/layers';
import { useNeedsYou } from '@/app/attention/needsYou';
import { CloseButton } from '@/app/ui/CloseButton';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { Entries } from './Entries';
import { useMenu } from '@/app/menu/menu';
import { useMenuNews } from './useMenuNews';

export function MenuModal() {
  useLanguage();
  const { visible, hideMenu } = useMenu();
  const { refresh } = useNeedsYou();
  const news = useMenuNews(visible);
  const styles = useThemedStyles(makeStyles);
  const { top, bottom } = useSafeAreaInsets();

  useEffect(() => {
    if (visible) void refresh();
  }, [visible, refresh]);
  // Closed when it unmounts, so that the next member's screens begin without the menu.
  useEffect(() => hideMenu, [hideMenu]);

  return (
    <ModalLayer
      transparent
      visible={visible}
      animationType="fade"
      aria-label={t('menu.title')}
      onRequestClose={hideMenu}
    >
      <View style={styles.backdrop}>
        <Pressable aria-hidden tabIndex={-1} onPress={hideMenu} style={StyleSheet.absoluteFill} />
        <View style={[styles.panel, { paddingTop: top + Spacing.md, paddingBottom: bottom + Spacing.md }]}>
          <View style={styles.header}>
            <Text role="heading" style={styles.title}>
              {t('menu.title')}
            </Text>
            <CloseButton label={t('common.close')} onPress={hideMenu} />
          </View>
          <ScrollView showsVerticalScrollIndicator={false}>
            <Entries news={news} />
          </ScrollView>
        </View>
      </View>
    </ModalLayer>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    backdrop: { flex: 1, backgroundColor: 'rgba(0, 0, 0, 0.5)' },
    panel: { width: '80%', maxWidth: 360, height: '100%', backgroundColor: colors.bgCard },
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'space-between',
      paddingLeft: Spacing.lg,
      paddingRight: Spacing.sm,
      paddingBottom: Spacing.sm,
    },
    title: { ...boldText(22), color: colors.textPrimary },
  });
