import { Keyboard, TextInput } from 'react-native';
import type { GetFocusedField, LeaveField, WatchKeyboard } from './types';

export const watchKeyboard: WatchKeyboard = (listener) => {
  const subscriptions = [
    Keyboard.addListener('keyboardDidShow', (event) =>
      listener({ phase: 'shown', top: event.endCoordinates.screenY }),
    ),
    Keyboard.addListener('keyboardDidChangeFrame', (event) =>
      listener({ phase: 'moved', top: event.endCoordinates.screenY }),
    ),
    Keyboard.addListener('keyboardDidHide', () => listener({ phase: 'hidden' })),
  ];
  return () => subscriptions.forEach((subscription) => subscription.remove());
};

export const getFocusedField: GetFocusedField = (around) => {
  const field = TextInput.State.currentlyFocusedInput();
  return field && (!around || around.contains(field)) ? field : null;
};

const TOLD_MS = 100;

export const leaveField: LeaveField = async () => {
  if (!getFocusedField()) return;
  Keyboard.dismiss();
  // Gives the field time to receive its blur event, which it would miss if it were unmounted at once.
  await new Promise((resolve) => setTimeout(resolve, TOLD_MS));
};
