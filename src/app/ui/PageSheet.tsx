import { type ReactNode, useContext } from 'react';
import { type ModalProps, Platform } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { ModalLayer } from '@/platform/layers';
import { screenColumn } from './column';
import { KeyboardSafeView } from './KeyboardSafeView';
import { ModalHeader, type ModalHeaderProps } from './ModalHeader';
import { useTheme } from './theme';

interface Props
  extends
    Omit<ModalHeaderProps, 'onBack' | 'backIcon' | 'isBackDisabled'>,
    Pick<ModalProps, 'visible' | 'onShow' | 'onDismiss'> {
  /** Called by the header's button, the system's back button or a swipe. */
  onClose: () => void;
  /** The sheet can't be closed for now. */
  isLocked?: boolean;
  /** Covers the whole screen on iOS too. There, other sheets begin below the status bar, and close by a swipe. */
  isFullScreen?: boolean;
  /** The body renders its own `ModalHeader`. */
  ownHeader?: boolean;
  /** The body ends with a `FooterBar`, or scrolls down to the phone's edge. */
  reachesEdge?: boolean;
  /** The body, which must scroll by itself. */
  children: ReactNode;
}

/** Slides up over the screen. Its body ends above the keyboard. */
export function PageSheet(props: Props) {
  const { visible, onShow, onDismiss, onClose, isLocked, isFullScreen, ownHeader, reachesEdge } = props;
  const { bgCard: backgroundColor } = useTheme();
  const insets = useContext(SafeAreaInsetsContext);
  // A page sheet of iOS begins below the status bar.
  const paddingTop = isFullScreen || Platform.OS !== 'ios' ? insets?.top : 0;
  const paddingBottom = reachesEdge ? 0 : insets?.bottom;
  return (
    <ModalLayer
      visible={visible}
      animationType="slide"
      presentationStyle={isFullScreen ? 'fullScreen' : 'pageSheet'}
      allowSwipeDismissal={!isFullScreen && !isLocked}
      aria-label={props.title}
      onShow={onShow}
      onDismiss={onDismiss}
      onRequestClose={isLocked ? undefined : () => onClose()}
    >
      <KeyboardSafeView style={[screenColumn, { backgroundColor, paddingTop, paddingBottom }]}>
        {ownHeader ? null : <ModalHeader {...props} onBack={isLocked ? undefined : onClose} />}
        {props.children}
      </KeyboardSafeView>
    </ModalLayer>
  );
}
