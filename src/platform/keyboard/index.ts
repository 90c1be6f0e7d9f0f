import { type HostInstance, Keyboard, TextInput } from 'react-native';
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
  return field && (!around || isWithin(field, around)) ? field : null;
};

/** A modal counts as outside: React Native keeps it in the view that rendered it, but it is a window of its own. */
function isWithin(field: HostInstance, around: HostInstance): boolean {
  let part: typeof field.parentElement = field;
  while (part && part !== around && part.tagName !== 'RN:ModalHostView') part = part.parentElement;
  return part === around;
}

const TOLD_MS = 100;

export const leaveField: LeaveField = async () => {
  if (!getFocusedField()) return;
  Keyboard.dismiss();
  // Gives the field time to receive its blur event, which it would miss if it were unmounted at once.
  await new Promise((resolve) => setTimeout(resolve, TOLD_MS));
};
