import { type ReactNode, useContext } from 'react';
import { StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { InlineError } from '@/app/ui/InlineError';
import { ModalHeader } from '@/app/ui/ModalHeader';
import { useTheme } from '@/app/ui/theme';
import { FooterBar } from '@/app/ui/FooterBar';

export interface LeaveButton {
  icon: 'arrow-back' | 'close';
  label: string;
  onPress: () => void;
}

interface Props {
  title: string;
  /** Without it, the header has no button. */
  leave?: LeaveButton;
  /** Across the top, below the title */
  banners?: (string | null | undefined)[];
  footer: ReactNode;
  children: ReactNode;
}

/** A page that covers the one on which it opens. */
export function ReviewPage({ title, leave, banners = [], footer, children }: Props) {
  const { bgCard: backgroundColor } = useTheme();
  const paddingTop = useContext(SafeAreaInsetsContext)?.top;
  return (
    <View style={[StyleSheet.absoluteFill, { paddingTop, backgroundColor }]}>
      <ModalHeader title={title} backIcon={leave?.icon} backLabel={leave?.label} onBack={leave?.onPress} />
      {banners.map((message, place) => (
        <InlineError key={place} variant="banner" message={message} />
      ))}
      <View style={styles.body}>{children}</View>
      <FooterBar>{footer}</FooterBar>
    </View>
  );
}

const styles = StyleSheet.create({ body: { flex: 1 } });
