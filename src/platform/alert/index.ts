import { Alert } from 'react-native';
import type { ShowAlert } from './types';

export const showAlert: ShowAlert = (title, message, buttons = [{ text: 'OK' }]) =>
  new Promise((resolve) => {
    const answering = buttons.map((button, place) => ({ ...button, onPress: () => resolve(place) }));
    Alert.alert(title, message, answering, { cancelable: true, onDismiss: () => resolve(null) });
  });
