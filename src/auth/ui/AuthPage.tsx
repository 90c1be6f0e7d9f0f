import type { ReactNode, Ref } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { screenColumn } from '@/app/ui/column';
import { KeyboardSafeScrollView, type ScrollHandle } from '@/app/ui/KeyboardSafeScrollView';
import { Logo } from '@/app/ui/Logo';
import { boldText, Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';

interface Props {
  ref?: Ref<ScrollHandle>;
  title?: string;
  /** Above the logo. */
  top?: ReactNode;
  children?: ReactNode;
}

export function AuthPage({ ref, title, top, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  const insets = useSafeAreaInsets();
  const padding = { paddingTop: insets.top + Spacing.md, paddingBottom: insets.bottom + Spacing.lg };
  return (
    <View style={styles.screen}>
      <KeyboardSafeScrollView ref={ref} contentContainerStyle={[styles.page, padding]}>
        {top}
        <View style={styles.middle}>
          <View style={styles.logo}>
            <Logo markOnly size={56} />
          </View>
          {title ? (
            <Text role="heading" style={styles.title}>
              {title}
            </Text>
          ) : null}
          {children}
        </View>
      </KeyboardSafeScrollView>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: { flex: 1, backgroundColor: colors.bgCard },
    page: { ...screenColumn, flexGrow: 1, paddingHorizontal: Spacing.lg },
    middle: { flexGrow: 1, justifyContent: 'center', gap: 12 },
    logo: { alignItems: 'center' },
    title: { ...boldText(28), textAlign: 'center', color: colors.textPrimary },
  });
