import { Alert, Platform } from 'react-native';
import type { AlertButton, PromptText, ShowAlert } from './types';

/** The most buttons that Android shows. */
const ANDROID_BUTTONS = 3;

export const showAlert: ShowAlert = async (title, message, buttons = [{ text: 'OK' }]) => {
  if (Platform.OS !== 'android' || buttons.length <= ANDROID_BUTTONS) return ask(title, message, buttons);
  const first = buttons.slice(0, ANDROID_BUTTONS - 1);
  const chosen = await ask(title, message, [...first, { text: '…' }]);
  if (chosen !== first.length) return chosen;
  const later = await showAlert(title, message, buttons.slice(first.length));
  return later === null ? null : first.length + later;
};

const ask = (title: string, message: string | undefined, buttons: AlertButton[]) =>
  new Promise<number | null>((resolve) => {
    const answering = buttons.map((button, place) => ({ ...button, onPress: () => resolve(place) }));
    Alert.alert(title, message, answering, { cancelable: true, onDismiss: () => resolve(null) });
  });

const promptOnApple: PromptText = ({ title, message, confirmText, cancelText, defaultValue }) =>
  new Promise((resolve) => {
    const buttons = [
      { text: cancelText, style: 'cancel' as const, onPress: () => resolve(null) },
      { text: confirmText, onPress: (text?: string) => resolve(text ?? '') },
    ];
    Alert.prompt(title, message, buttons, 'plain-text', defaultValue);
  });

/** Null where the system has no dialog with a text field. */
export const promptText = Platform.OS === 'ios' ? promptOnApple : null;
