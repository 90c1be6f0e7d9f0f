import { requireOptionalNativeModule } from 'expo';
import { openSystemSheet } from '../layers';
import type { CanPickDocuments, PickDocument } from './types';

/** False in a build without the picker, where importing it would end the app. */
export const canPickDocuments: CanPickDocuments = () => !!requireOptionalNativeModule('ExpoDocumentPicker');

export const pickDocument: PickDocument = async (type) => {
  const { getDocumentAsync } = await import('expo-document-picker');
  const { assets } = await openSystemSheet(() => getDocumentAsync({ type, copyToCacheDirectory: true }));
  return assets?.[0] ?? null;
};
