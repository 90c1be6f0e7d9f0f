import { type ReactNode, useContext } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { IconButton } from '@/app/ui/IconButton';
import { InlineError } from '@/app/ui/InlineError';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { FooterBar } from '@/jobs/fields/FooterBar';

/** How a page is left from its top. */
export interface Leave {
  icon: 'arrow-back' | 'close';
  label: string;
  onPress: () => void;
}

interface Props {
  title: string;
  /** Without it the page stays for now. */
  leave?: Leave;
  /** Across the top, below the title */
  banners?: (string | null | undefined)[];
  /** The buttons at the bottom */
  footer: ReactNode;
  children: ReactNode;
}

/** A page that covers the one on which it opens. */
export function ReviewPage({ title, leave, banners = [], footer, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  const paddingTop = useContext(SafeAreaInsetsContext)?.top;
  const button = leave ? <IconButton {...leave} size={24} /> : null;
  const isBack = leave?.icon === 'arrow-back';
  return (
    <View style={[StyleSheet.absoluteFill, styles.page, { paddingTop }]}>
      <View style={[styles.header, isBack && styles.withBack]}>
        {isBack ? button : null}
        <Text role="heading" style={styles.title}>
          {title}
        </Text>
        {isBack ? null : button}
      </View>
      {banners.map((message, place) => (
        <InlineError key={place} variant="banner" message={message} />
      ))}
      <View style={styles.body}>{children}</View>
      <FooterBar style={styles.footer}>{footer}</FooterBar>
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    page: { backgroundColor: colors.bgCanvas },
    header: {
      minHeight: 56,
      flexDirection: 'row',
      alignItems: 'center',
      paddingLeft: Spacing.md,
      paddingRight: Spacing.xs,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
      backgroundColor: colors.bgCard,
    },
    withBack: { paddingLeft: Spacing.xs },
    title: { ...textStyles(colors).heading, flex: 1 },
    body: { flex: 1 },
    footer: { gap: Spacing.sm },
  });
