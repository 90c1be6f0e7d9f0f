import { useContext } from 'react';
import { Platform, StyleSheet, Text, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { LinkButton } from './LinkButton';
import { textStyles } from './textStyles';
import { Spacing, type ThemePalette, useThemedStyles } from './theme';

interface Props {
  title: string;
  backLabel: string;
  onBack: () => void;
  /** There is no way out for now. */
  isLocked?: boolean;
  /** On the other side of the title. */
  action?: { label: string; disabled?: boolean; onPress: () => void; testID?: string };
  /** Of a `pageSheet`: on iOS it begins below the status bar. Elsewhere it fills the screen. */
  isPageSheet?: boolean;
}

/** The top of a modal that fills the screen: the way out, the title, and what the modal is for. */
export function ModalHeader({ title, backLabel, onBack, isLocked, action, isPageSheet }: Props) {
  const styles = useThemedStyles(makeStyles);
  const topInset = useContext(SafeAreaInsetsContext)?.top;
  const paddingTop = isPageSheet && Platform.OS === 'ios' ? 0 : topInset;
  return (
    <View style={[styles.header, { paddingTop }]}>
      <LinkButton label={backLabel} disabled={isLocked} onPress={onBack} style={styles.side} />
      <Text role="heading" numberOfLines={1} style={styles.title}>
        {title}
      </Text>
      {action ? <LinkButton {...action} style={[styles.side, styles.end]} /> : <View style={styles.side} />}
    </View>
  );
}

const makeStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    header: {
      flexDirection: 'row',
      alignItems: 'center',
      paddingHorizontal: Spacing.md,
      borderBottomWidth: 1,
      borderBottomColor: colors.border,
      backgroundColor: colors.bgCard,
    },
    // Both sides are as wide, so that the title stands in the middle. A long one takes all between them.
    side: { flexGrow: 1, flexBasis: 64 },
    end: { justifyContent: 'flex-end' },
    title: { ...textStyles(colors).title, flexShrink: 1 },
  });
