import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import { InlineError } from '@/app/ui/InlineError';
import { ModalHeader } from '@/app/ui/ModalHeader';
import { useTheme } from '@/app/ui/theme';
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
  const { bgCanvas } = useTheme();
  return (
    <ModalLayer visible={visible} animationType="slide" aria-label={title} onRequestClose={onBack}>
      <View style={[styles.page, { backgroundColor: bgCanvas }]}>
        <ModalHeader title={title} backLabel={backLabel} onBack={onBack} action={action} />
        <InlineError variant="banner" message={message} />
        {children}
      </View>
    </ModalLayer>
  );
}

const styles = StyleSheet.create({ page: { flex: 1 } });
