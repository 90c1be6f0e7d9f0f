import { type ReactNode, useContext } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { InlineError } from '@/app/ui/InlineError';
import { LinkButton } from '@/app/ui/LinkButton';
import { textStyles } from '@/app/ui/textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from '@/app/ui/theme';
import { ModalLayer } from '@/platform/layers';

interface Props {
  visible: boolean;
  title: string;
  /** Of the button that leaves. The system's way back does the same. */
  backLabel: string;
  onBack: () => void;
  /** On the other side of the title. */
  action?: { label: string; onPress: () => void };
  /** What went wrong, across the top. */
  message?: string;
  /** Scrolls by itself, and keeps clear of the phone's bottom edge. */
  children: ReactNode;
}

/** The page over the whole screen on which a contract is read or written. */
export function ContractSheet({ visible, title, backLabel, onBack, action, message, children }: Props) {
  const styles = useThemedStyles(makeStyles);
  const paddingTop = useContext(SafeAreaInsetsContext)?.top;
  return (
    <ModalLayer visible={visible} animationType="slide" aria-label={title} onRequestClose={onBack}>
      <View style={[styles.page, { paddingTop }]}>
        <View style={styles.header}>
          <LinkButton label={backLabel} onPress={onBack} style={styles.side} />
          <Text role="heading" numberOfLines={1} style={styles.title}>
            {title}
          </Text>
          {action ? (
            <LinkButton {...action} style={[styles.side, styles.end]} />
          ) : (
            <View style={styles.side} />
          )}
        </View>
        <InlineError variant="banner" message={message} />
        {children}
      </View>
    </ModalLayer>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    page: { flex: 1, backgroundColor: colors.bgCanvas },
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      paddingHorizontal: Spacing.md,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
      backgroundColor: colors.bgCard,
    },
    side: { minWidth: 64 },
    end: { justifyContent: 'flex-end' },
    title: { ...textStyles(colors).label, flex: 1, textAlign: 'center' },
  });
